import {type ComponentRef, type ReactNode, useEffect, useRef, useState} from 'react'
import {Keyboard, StyleSheet, useWindowDimensions, View} from 'react-native'
import {useSafeAreaInsets} from 'react-native-safe-area-context'
import {AnchoredCard} from '@/ui/AnchoredCard'
import {trapFocus} from '@/ui/trapFocus'
import type {AnchorRect} from '@/ui/measureAnchor'
import {PICKER_CARD_WIDTH} from '@/ui/pickerCard'
import {useHidePanelFromScreenReader} from '@/ui/PanelOverlay'
import {useBackKey} from '@/ui/useBackKey'
import {useKeyboardLift} from '@/ui/useKeyboardLift'
import {placePicker} from './placePicker'

interface PickerLayerProps {
  /** Where the control that opened the picker stands; see `measureAnchor`. */
  anchor: AnchorRect | null
  /** What a screen reader calls the space around the card, which closes it. */
  closeLabel: string
  /** Between the control and the card. */
  gap?: number
  onClose: () => void
  /** The picker's card. */
  children: ReactNode
}

/**
 * One picker over everything else of its window, beside the control that opened it. Mount it to open
 * the picker.
 */
export function PickerLayer({anchor, closeLabel, gap = 8, onClose, children}: PickerLayerProps) {
  const {layer, frame, onLayout} = useLayerFrame()
  const {top: topInset, bottom: bottomInset} = useSafeAreaInsets()
  const keyboardLift = useKeyboardLift()
  useBackKey(true, onClose)
  useHidePanelFromScreenReader(true)
  const backdrop = useRef<ComponentRef<typeof View>>(null)
  useEffect(() => {
    Keyboard.dismiss()
    return backdrop.current ? trapFocus(backdrop.current) : undefined
  }, [])

  const room = {
    windowWidth: frame.width,
    windowHeight: frame.height,
    // A layer that begins below the status bar has no need to stay clear of it.
    topInset: Math.max(0, topInset - Math.max(0, frame.y)),
    bottomInset: Math.max(bottomInset, keyboardLift),
  }
  const anchorHere = anchor && {...anchor, x: anchor.x - frame.x, y: anchor.y - frame.y}
  return (
    <View ref={layer} onLayout={onLayout} style={styles.layer}>
      <AnchoredCard
        place={size => ({
          ...placePicker(anchorHere, size ?? {width: PICKER_CARD_WIDTH, height: 0}, room, gap),
          // Until its height is known, the card could start above the window's top.
          opacity: size ? 1 : 0,
        })}
        closeLabel={closeLabel}
        onClose={onClose}
        backdrop={backdrop}
      >
        {children}
      </AnchoredCard>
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
})
