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
  /** Position of the control that opened the picker; see `measureAnchor`. */
  anchor: AnchorRect | null
  /** Accessibility label of the backdrop, which closes the picker. */
  closeLabel: string
  /** Distance between the control and the card. */
  gap?: number
  onClose: () => void
  /** The picker's card. */
  children: ReactNode
}

/** Shows a picker above everything else in the window, next to the control that opened it. It is open while mounted. */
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
    // A layer that starts below the status bar needs no top inset.
    topInset: Math.max(0, topInset - Math.max(0, frame.y)),
    bottomInset: Math.max(bottomInset, keyboardLift),
  }
  const anchorHere = anchor && {...anchor, x: anchor.x - frame.x, y: anchor.y - frame.y}
  return (
    <View ref={layer} onLayout={onLayout} style={styles.layer}>
      <AnchoredCard
        place={size => ({
          ...placePicker(anchorHere, size ?? {width: PICKER_CARD_WIDTH, height: 0}, room, gap),
          // Hidden until its height is known, because its position depends on it.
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
 * Returns the layer's position and size. Some phones exclude the status bar from measurements, so the layer is measured
 * in the same way as the control.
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
