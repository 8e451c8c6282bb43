import {type ComponentRef, type ReactNode, useEffect, useRef, useState} from 'react'
import {
  Keyboard,
  Pressable,
  ScrollView,
  StyleSheet,
  useWindowDimensions,
  View,
  type LayoutChangeEvent,
} from 'react-native'
import {useSafeAreaInsets} from 'react-native-safe-area-context'
import {holdFocus} from '@/ui/holdFocus'
import {useBackKey} from '@/ui/useBackKey'
import {useKeyboardLift} from '@/ui/useKeyboardLift'
import {placePicker} from './placePicker'
import {PICKER_CARD_WIDTH} from './pickerCard'
import type {AnchorRect} from './types'

interface PickerLayerProps {
  /** Where the control that opened the picker stands; see `measureAnchor`. */
  anchor: AnchorRect | null
  /** Free space between the control and the card. */
  gap?: number
  /** What a screen reader calls the space around the card, which closes it. */
  closeLabel: string
  onClose: () => void
  /** The picker's card. */
  children: ReactNode
  testID?: string
}

/** Room for the card's shadow, which the scrolling view would cut off. */
const SHADOW = 8

/**
 * One picker over everything else of its window, beside the control that opened it. Mount it to open
 * the picker.
 */
export function PickerLayer({
  anchor,
  gap = 8,
  closeLabel,
  onClose,
  children,
  testID,
}: PickerLayerProps) {
  const {layer, frame, onLayout} = useLayerFrame()
  const {top: topInset, bottom: bottomInset} = useSafeAreaInsets()
  const keyboardLift = useKeyboardLift()
  const [size, setSize] = useState<{width: number; height: number} | null>(null)
  useBackKey(true, onClose)
  const backdrop = useRef<ComponentRef<typeof View>>(null)
  useEffect(() => {
    Keyboard.dismiss()
    return backdrop.current ? holdFocus(backdrop.current) : undefined
  }, [])

  const {left, bottom, maxHeight} = placePicker(
    anchor && {...anchor, x: anchor.x - frame.x, y: anchor.y - frame.y},
    size ?? {width: PICKER_CARD_WIDTH, height: 0},
    {
      windowWidth: frame.width,
      windowHeight: frame.height,
      // A layer that begins below the status bar has no need to stay clear of it.
      topInset: Math.max(0, topInset - Math.max(0, frame.y)),
      bottomInset: Math.max(bottomInset, keyboardLift),
    },
    gap,
  )
  const measure = ({nativeEvent}: LayoutChangeEvent) => {
    const {width, height} = nativeEvent.layout
    setSize(last =>
      last && Math.abs(last.width - width) < 0.5 && Math.abs(last.height - height) < 0.5
        ? last
        : {width, height},
    )
  }

  return (
    <View ref={layer} onLayout={onLayout} style={styles.layer} testID={testID}>
      <Pressable
        ref={backdrop}
        accessibilityRole="button"
        accessibilityLabel={closeLabel}
        // The keyboard has Escape; a screen-wide stop in its order would only be in the way.
        tabIndex={-1}
        style={styles.backdrop}
        onPress={onClose}
      />
      <ScrollView
        showsVerticalScrollIndicator={false}
        keyboardShouldPersistTaps="handled"
        bounces={false}
        // Until its height is known, the card could start above the window's top.
        style={[
          styles.card,
          {left: left - SHADOW, bottom: bottom - SHADOW, maxHeight: maxHeight + 2 * SHADOW},
          !size && styles.unmeasured,
        ]}
        contentContainerStyle={styles.cardRoom}
      >
        <View accessibilityViewIsModal onLayout={measure}>
          {children}
        </View>
      </ScrollView>
    </View>
  )
}

/**
 * The layer's own frame. Control and layer are measured in the same way, so that a phone that leaves
 * the status bar out of its measurements moves neither against the other.
 */
function useLayerFrame() {
  const layer = useRef<ComponentRef<typeof View>>(null)
  const {width, height} = useWindowDimensions()
  const [measured, setMeasured] = useState<AnchorRect | null>(null)
  const onLayout = () =>
    layer.current?.measureInWindow((x, y, layerWidth, layerHeight) => {
      if (layerHeight > 0) setMeasured({x, y, width: layerWidth, height: layerHeight})
    })
  return {layer, frame: measured ?? {x: 0, y: 0, width, height}, onLayout}
}

const styles = StyleSheet.create({
  layer: {...StyleSheet.absoluteFill, zIndex: 100},
  backdrop: {...StyleSheet.absoluteFill, cursor: 'auto'},
  card: {position: 'absolute', flexGrow: 0},
  cardRoom: {padding: SHADOW},
  unmeasured: {opacity: 0},
})
