/*
 * Shows a panel at the bottom of a modal window that can be closed by dragging its head, pressing
 * the backdrop or a system request such as the back button. A shared offset carries the drag: the
 * gesture writes it on the UI thread and the animated style moves the panel by it. On release, the
 * panel either springs back or slides out and then calls onClose. The parent owns the visibility
 * and must set visible to false in response.
 */
import {type ReactNode, useEffect} from 'react'
import {type DimensionValue, StyleSheet, View} from 'react-native'
import {Gesture, GestureDetector, GestureHandlerRootView} from 'react-native-gesture-handler'
import Animated, {
  useAnimatedStyle,
  useSharedValue,
  withSpring,
  withTiming,
} from 'react-native-reanimated'
import {useSafeAreaInsets} from 'react-native-safe-area-context'
import {scheduleOnRN} from 'react-native-worklets'
import {ModalWindow} from '@/ui/ModalWindow'
import {horizontalInsetPadding} from '@/ui/sheetWidth'
import type {ThemePalette} from '@/ui/theme/palettes'
import {useThemedStyles} from '@/ui/theme/ThemeProvider'
import {useKeyboardLift} from '@/ui/useKeyboardLift'
import {WindowBackdrop} from '@/ui/WindowBackdrop'

/** The drag distance that closes a sheet, and its exit animation. */
interface SheetDrag {
  closeDistance: number
  /**
   * How far the panel slides from its resting position. A value below the panel's height leaves
   * part of it in view until the modal fades.
   */
  exitDistance: number
  exitMs: number
}

/** Faster drags close the sheet at any distance. In points per second. */
const CLOSE_VELOCITY = 720
const SPRING_BACK = {damping: 18, stiffness: 240, mass: 0.8}

interface DragSheetProps {
  visible: boolean
  title: string
  drag: SheetDrag
  onClose: () => void
  /** The part by which the sheet is dragged. The rest may scroll. */
  head: ReactNode
  /**
   * Lies outside the gesture detector, so scrolling in it doesn't drag the sheet.
   */
  children?: ReactNode
  height?: DimensionValue
  maxHeight?: DimensionValue
}

/** A sheet over the chat that closes when its head is dragged down. */
export function DragSheet({
  visible,
  title,
  drag,
  onClose,
  head,
  children,
  height,
  maxHeight,
}: DragSheetProps) {
  const themed = useThemedStyles(sheetStyles)
  const insets = useSafeAreaInsets()
  const lift = useKeyboardLift()
  const offset = useSharedValue(0)
  // After a drag has closed the sheet, the offset still has its exit value. Without this reset,
  // the sheet would open again shifted down by that distance.
  useEffect(() => {
    if (visible) offset.set(0)
  }, [visible, offset])

  // The pan starts after 6 points downwards and gives up after 24 points sideways, so taps on
  // buttons in the head still work.
  const pan = Gesture.Pan()
    .activeOffsetY(6)
    .failOffsetX([-24, 24])
    .onUpdate(({translationY}) => {
      'worklet'
      // Upward drags are cut off at 0, so the panel can't leave the bottom edge.
      offset.set(Math.max(0, translationY))
    })
    .onEnd(({translationY, velocityY}, isWhole) => {
      'worklet'
      // A cancelled gesture springs back too. With a close distance of 76, a slow drag of 60
      // points returns, while the same drag at 800 points per second closes.
      if (!isWhole || (translationY <= drag.closeDistance && velocityY <= CLOSE_VELOCITY)) {
        offset.set(withSpring(0, SPRING_BACK))
        return
      }
      offset.set(
        withTiming(drag.exitDistance, {duration: drag.exitMs}, isFinished => {
          // isFinished is false if something interrupts the animation, such as a new drag, and
          // then the sheet stays open. The callback runs on the UI thread, so onClose must be
          // scheduled on the React Native thread.
          if (isFinished) scheduleOnRN(onClose)
        }),
      )
    })
  const dragged = useAnimatedStyle(() => ({transform: [{translateY: offset.get()}]}))
  return (
    <ModalWindow
      aria-label={title}
      visible={visible}
      transparent
      statusBarTranslucent
      navigationBarTranslucent
      animationType="fade"
      onRequestClose={onClose}
    >
      <GestureHandlerRootView style={[styles.window, horizontalInsetPadding(insets)]}>
        <WindowBackdrop tint="rgba(17,17,17,0.28)" onPress={onClose} />
        <Animated.View
          style={[
            themed.panel,
            {height, maxHeight, marginBottom: lift, paddingBottom: Math.max(insets.bottom, 12) + 8},
            dragged,
          ]}
        >
          <GestureDetector gesture={pan}>
            <View>
              <View style={styles.handleArea}>
                <View style={themed.handle} />
              </View>
              {head}
            </View>
          </GestureDetector>
          {children}
        </Animated.View>
      </GestureHandlerRootView>
    </ModalWindow>
  )
}

/**
 * Aligning to the end puts the panel at the bottom of the window.
 */
const styles = StyleSheet.create({
  window: {flex: 1, justifyContent: 'flex-end'},
  handleArea: {height: 26, alignItems: 'center', justifyContent: 'center'},
})

/**
 * The panel has no bottom border because it touches the window's edge, and its width is limited on
 * large screens.
 */
const sheetStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    panel: {
      alignSelf: 'center',
      width: '100%',
      maxWidth: 760,
      paddingHorizontal: 16,
      borderTopLeftRadius: 24,
      borderTopRightRadius: 24,
      borderWidth: 1,
      borderBottomWidth: 0,
      borderColor: colors.border,
      backgroundColor: colors.background,
    },
    handle: {width: 38, height: 4, borderRadius: 2, backgroundColor: colors.creamStrong},
  })
