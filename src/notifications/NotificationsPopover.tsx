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
  /** The notification that has just come. */
  realtimeArrival: RealtimeArrival | null
  top: number
  onOpenCenter: () => void
  /** For a press beside it or the back key. One that came by itself goes by itself and takes neither. */
  onClose?: () => void
}

const MAX_WIDTH = 280
const SPRING = {damping: 20, stiffness: 300, mass: 0.68, overshootClamping: true}
const EXIT_MS = 200

/** The newest notifications under the bell; a press anywhere on them opens the center. */
export function NotificationsPopover({
  visible,
  top,
  onClose,
  ...content
}: NotificationsPopoverProps) {
  const {width, height} = useWindowDimensions()
  const {isPresent, motion} = usePopoverMotion(visible)
  const canClose = visible && onClose !== undefined
  useBackKey(canClose, () => onClose?.())
  if (!isPresent) return null
  return (
    <View style={[layerStyles.layer, {top}]}>
      {canClose && (
        // Reaches past the header on all sides.
        <Surroundings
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

/** While they take the presses beside the popover, the keyboard stays in it. */
function Surroundings({style, onPress}: {style: ViewStyle; onPress: () => void}) {
  const view = useRef<ComponentRef<typeof View>>(null)
  useEffect(() => (view.current ? trapFocus(view.current) : undefined), [])
  return (
    <View ref={view} style={[layerStyles.around, style]}>
      <WindowBackdrop onPress={onPress} />
    </View>
  )
}

/** It drops in from above, and stays until it has left again. */
function usePopoverMotion(visible: boolean) {
  const [isPresent, setPresent] = useState(visible)
  if (visible && !isPresent) setPresent(true)
  const isCalm = useReducedMotion()
  const presence = useSharedValue(0)
  const offset = useSharedValue(0)
  const scale = useSharedValue(1)

  useEffect(() => {
    // Fading is what remains where less motion is wanted.
    const fade = (duration: number) => ({
      duration: isCalm ? 140 : duration,
      reduceMotion: ReduceMotion.Never,
    })
    if (visible) {
      presence.set(0)
      offset.set(isCalm ? 0 : -12)
      scale.set(isCalm ? 1 : 0.98)
      presence.set(withTiming(1, fade(180)))
      offset.set(withSpring(0, SPRING))
      scale.set(withSpring(1, SPRING))
      return
    }
    if (!isPresent) return
    const leave = () => setPresent(false)
    offset.set(withTiming(isCalm ? 0 : -16, {duration: EXIT_MS}))
    scale.set(withTiming(isCalm ? 1 : 0.985, {duration: EXIT_MS}))
    presence.set(
      withTiming(0, fade(EXIT_MS), finished => {
        if (finished) scheduleOnRN(leave)
      }),
    )
  }, [visible, isPresent, isCalm, presence, offset, scale])

  const motion = useAnimatedStyle(() => ({
    opacity: presence.get(),
    transform: [{translateY: offset.get()}, {scale: scale.get()}],
  }))
  return {isPresent, motion}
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
