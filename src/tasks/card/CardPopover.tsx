import {type ReactNode, useState} from 'react'
import {
  type LayoutChangeEvent,
  Pressable,
  ScrollView,
  StyleSheet,
  useWindowDimensions,
  View,
} from 'react-native'
import {useSafeAreaInsets} from 'react-native-safe-area-context'
import type {AnchorRect} from '@/editors/types'
import {ModalWindow} from '@/ui/ModalWindow'
import {useBorrowedFocus} from '@/ui/useBorrowedFocus'
import {getAnchoredPopoverStyle} from '../anchoredPopover'
import {POPOVER_SCREEN_MARGIN} from '../constants'

interface CardPopoverProps {
  anchor: AnchorRect | null
  fallbackSize: {width: number; height: number}
  /** Stays below the status bar. */
  keepsTopClear?: boolean
  /** Without an anchor it stands in the middle. */
  centered?: boolean
  closeLabel: string
  onClose: () => void
  children: ReactNode
}

/** Room for the card's shadow, which the scrolling view would cut off. */
const SHADOW = 8

/** A small window beside the control of a row that opened it. */
export const CardPopover = (props: CardPopoverProps) => (
  <ModalWindow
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
  keepsTopClear = false,
  centered = false,
  closeLabel,
  onClose,
  children,
}: CardPopoverProps) {
  const {width: windowWidth, height: windowHeight} = useWindowDimensions()
  const insets = useSafeAreaInsets()
  const [size, setSize] = useState<{width: number; height: number} | null>(null)
  const measure = ({nativeEvent}: LayoutChangeEvent) => {
    const {width, height} = nativeEvent.layout
    setSize(last =>
      last && Math.abs(last.width - width) < 0.5 && Math.abs(last.height - height) < 0.5
        ? last
        : {width, height},
    )
  }
  const place = getAnchoredPopoverStyle({
    anchor,
    size,
    fallbackWidth: fallbackSize.width,
    fallbackHeight: fallbackSize.height,
    windowWidth,
    windowHeight,
    topInset: keepsTopClear ? insets.top : 0,
    bottomInset: insets.bottom,
  })
  const middle = (windowWidth - (size ?? fallbackSize).width) / 2
  const left = anchor || !centered ? place.left : Math.max(POPOVER_SCREEN_MARGIN, middle)
  const lowest = windowHeight - insets.bottom - POPOVER_SCREEN_MARGIN
  const popoverWindow = useBorrowedFocus()
  return (
    <View ref={popoverWindow} tabIndex={-1} style={styles.window}>
      <Pressable
        accessibilityRole="button"
        accessibilityLabel={closeLabel}
        // The keyboard has Escape; a screen-wide stop in its order would only be in the way.
        tabIndex={-1}
        style={styles.backdrop}
        onPress={onClose}
      />
      <ScrollView
        bounces={false}
        showsVerticalScrollIndicator={false}
        keyboardShouldPersistTaps="handled"
        // A card that is taller than the window scrolls, so that its last row can be reached.
        style={[
          styles.place,
          {
            left: left - SHADOW,
            top: place.top - SHADOW,
            maxHeight: lowest - place.top + 2 * SHADOW,
          },
        ]}
        contentContainerStyle={styles.room}
      >
        <View accessibilityViewIsModal onLayout={measure}>
          {children}
        </View>
      </ScrollView>
    </View>
  )
}

const styles = StyleSheet.create({
  window: {flex: 1, outlineStyle: 'solid', outlineWidth: 0},
  backdrop: {...StyleSheet.absoluteFill, cursor: 'auto'},
  place: {position: 'absolute', flexGrow: 0},
  room: {padding: SHADOW},
})
