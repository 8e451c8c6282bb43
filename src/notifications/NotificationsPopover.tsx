import {type ComponentRef, useEffect, useRef, useState} from 'react'
import {
  ActivityIndicator,
  Pressable,
  StyleSheet,
  useWindowDimensions,
  View,
  type ViewStyle,
} from 'react-native'
import Animated, {
  ReduceMotion,
  useAnimatedStyle,
  useReducedMotion,
  useSharedValue,
  withSpring,
  withTiming,
} from 'react-native-reanimated'
import {scheduleOnRN} from 'react-native-worklets'
import {systemCopy} from '@/i18n/systemCopy'
import {Text} from '@/ui/Text'
import {trapFocus} from '@/ui/trapFocus'
import {radii, type ThemePalette} from '@/ui/theme/palettes'
import {useColors, useThemedStyles} from '@/ui/theme/ThemeProvider'
import {useBackKey} from '@/ui/useBackKey'
import {WindowBackdrop} from '@/ui/WindowBackdrop'
import {NotificationsStack, STACK_CARD_HEIGHT} from './NotificationsStack'
import type {NotificationRecord, RealtimeArrival} from './types'
import {useNotificationClock} from './useNotificationClock'

interface NotificationsPopoverProps {
  visible: boolean
  notifications: readonly NotificationRecord[]
  isLoading: boolean
  hasError: boolean
  hasLoaded: boolean
  /** The latest notification that arrived while the app was open. */
  realtimeArrival: RealtimeArrival | null
  top: number
  onOpenCenter: () => void
  /**
   * Called on a press outside the popover or on the back key. Not set when the popover opened by
   * itself: it then closes by itself, too, and doesn't block the screen.
   */
  onClose?: () => void
}

const MAX_WIDTH = 280
const SPRING = {damping: 20, stiffness: 300, mass: 0.68, overshootClamping: true}
const EXIT_MS = 200

/**
 * The popover below the bell with the latest notifications. A press on it opens the notification
 * center.
 */
export function NotificationsPopover({
  visible,
  top,
  onClose,
  ...content
}: NotificationsPopoverProps) {
  const {width, height} = useWindowDimensions()
  const {isMounted, motion} = usePopoverMotion(visible)
  const canClose = visible && onClose !== undefined
  useBackKey(canClose, () => onClose?.())
  if (!isMounted) return null
  return (
    <View style={[layerStyles.layer, {top}]}>
      {canClose && (
        // Covers the whole window, although the parent is only as large as the header.
        <PopoverBackdrop
          style={{top: -height, height: 2 * height, left: -width, right: -width}}
          onPress={onClose}
        />
      )}
      <Animated.View style={[{width: Math.min(MAX_WIDTH, Math.max(width - 24, 0))}, motion]}>
        <PopoverContent {...content} />
      </Animated.View>
    </View>
  )
}

/**
 * The area around the popover; a press on it closes the popover. While it is mounted, the keyboard
 * focus stays in the popover.
 */
function PopoverBackdrop({style, onPress}: {style: ViewStyle; onPress: () => void}) {
  const view = useRef<ComponentRef<typeof View>>(null)
  useEffect(() => (view.current ? trapFocus(view.current) : undefined), [])
  return (
    <View ref={view} style={[layerStyles.around, style]}>
      <WindowBackdrop onPress={onPress} />
    </View>
  )
}

/** Animates the popover in from above, and keeps it mounted until its exit animation has ended. */
function usePopoverMotion(visible: boolean) {
  const [isMounted, setMounted] = useState(visible)
  if (visible && !isMounted) setMounted(true)
  const isReducedMotion = useReducedMotion()
  const opacity = useSharedValue(0)
  const offset = useSharedValue(0)
  const scale = useSharedValue(1)

  useEffect(() => {
    // With reduced motion, the popover only fades.
    const fade = (duration: number) => ({
      duration: isReducedMotion ? 140 : duration,
      reduceMotion: ReduceMotion.Never,
    })
    if (visible) {
      opacity.set(0)
      offset.set(isReducedMotion ? 0 : -12)
      scale.set(isReducedMotion ? 1 : 0.98)
      opacity.set(withTiming(1, fade(180)))
      offset.set(withSpring(0, SPRING))
      scale.set(withSpring(1, SPRING))
      return
    }
    if (!isMounted) return
    const unmount = () => setMounted(false)
    offset.set(withTiming(isReducedMotion ? 0 : -16, {duration: EXIT_MS}))
    scale.set(withTiming(isReducedMotion ? 1 : 0.985, {duration: EXIT_MS}))
    opacity.set(
      withTiming(0, fade(EXIT_MS), finished => {
        if (finished) scheduleOnRN(unmount)
      }),
    )
  }, [visible, isMounted, isReducedMotion, opacity, offset, scale])

  const motion = useAnimatedStyle(() => ({
    opacity: opacity.get(),
    transform: [{translateY: offset.get()}, {scale: scale.get()}],
  }))
  return {isMounted, motion}
}

function PopoverContent({
  notifications,
  isLoading,
  hasError,
  hasLoaded,
  realtimeArrival,
  onOpenCenter,
}: Omit<NotificationsPopoverProps, 'visible' | 'top' | 'onClose'>) {
  const {muted} = useColors()
  const styles = useThemedStyles(cardStyles)
  const now = useNotificationClock(notifications)
  if (notifications.length > 0) {
    return (
      <NotificationsStack
        notifications={notifications}
        now={now}
        arrival={realtimeArrival}
        onPress={onOpenCenter}
      />
    )
  }
  const copy = systemCopy.notificationsPopover
  const state = isLoading
    ? copy.loading
    : hasError
      ? copy.loadFailed
      : hasLoaded
        ? copy.empty
        : copy.loading
  return (
    <Pressable
      accessibilityRole="button"
      accessibilityLabel={state}
      accessibilityHint={copy.openHint}
      onPress={onOpenCenter}
      style={styles.state}
    >
      {isLoading && <ActivityIndicator size="small" color={muted} />}
      <Text style={styles.stateText}>{state}</Text>
    </Pressable>
  )
}

const layerStyles = StyleSheet.create({
  around: {position: 'absolute'},
  layer: {
    position: 'absolute',
    left: 0,
    right: 0,
    zIndex: 200,
    elevation: 200,
    alignItems: 'center',
    pointerEvents: 'box-none',
  },
})

const cardStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    state: {
      minHeight: STACK_CARD_HEIGHT,
      flexDirection: 'row',
      alignItems: 'center',
      justifyContent: 'center',
      gap: 8,
      padding: 14,
      borderRadius: radii.lg,
      borderWidth: 1,
      borderColor: colors.cream,
      backgroundColor: colors.surface,
      boxShadow: '0 8px 24px rgba(17, 24, 39, 0.12)',
    },
    stateText: {flexShrink: 1, fontSize: 13, lineHeight: 18, color: colors.muted},
  })
