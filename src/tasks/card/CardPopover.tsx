import type {ReactNode} from 'react'
import {StyleSheet, useWindowDimensions, View} from 'react-native'
import {useSafeAreaInsets} from 'react-native-safe-area-context'
import {AnchoredCard, type CardSize} from '@/ui/AnchoredCard'
import type {AnchorRect} from '@/ui/measureAnchor'
import {ModalWindow} from '@/ui/ModalWindow'
import {useModalFocus} from '@/ui/useModalFocus'
import {getAnchoredPopoverStyle} from '../anchoredPopover'
import {POPOVER_SCREEN_MARGIN} from '../constants'

interface CardPopoverProps {
  /** Label for screen readers. */
  title: string
  anchor: AnchorRect | null
  fallbackSize: {width: number; height: number}
  /** Applies without an anchor: true centers the popover horizontally, “both” also vertically. */
  centered?: boolean | 'both'
  closeLabel: string
  onClose: () => void
  children: ReactNode
}

/** A popover next to the control that opened it. */
export const CardPopover = (props: CardPopoverProps) => (
  <ModalWindow
    aria-label={props.title}
    transparent
    animationType="fade"
    statusBarTranslucent
    navigationBarTranslucent
    onRequestClose={props.onClose}
  >
    <PopoverWindow {...props} />
  </ModalWindow>
)

function PopoverWindow({
  anchor,
  fallbackSize,
  centered = false,
  closeLabel,
  onClose,
  children,
}: CardPopoverProps) {
  const {width: windowWidth, height: windowHeight} = useWindowDimensions()
  const insets = useSafeAreaInsets()
  const place = (size: CardSize | null) => {
    const {width, height} = size ?? fallbackSize
    const middle = (windowWidth - width) / 2
    const center = {x: middle, y: (windowHeight - height) / 2, width: 0, height: 0}
    const {left, top} = getAnchoredPopoverStyle({
      anchor: anchor ?? (centered === 'both' ? center : null),
      size,
      fallbackWidth: fallbackSize.width,
      fallbackHeight: fallbackSize.height,
      windowWidth,
      windowHeight,
      topInset: insets.top,
      bottomInset: insets.bottom,
    })
    return {
      left: anchor || !centered ? left : Math.max(POPOVER_SCREEN_MARGIN, middle),
      top,
      maxHeight: windowHeight - insets.bottom - POPOVER_SCREEN_MARGIN - top,
    }
  }
  const popoverWindow = useModalFocus()
  return (
    <View ref={popoverWindow} tabIndex={-1} style={styles.window}>
      <AnchoredCard place={place} closeLabel={closeLabel} onClose={onClose}>
        {children}
      </AnchoredCard>
    </View>
  )
}

const styles = StyleSheet.create({
  window: {flex: 1, outlineStyle: 'solid', outlineWidth: 0},
})
