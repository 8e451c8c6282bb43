import {useEffect, useEffectEvent, useRef} from 'react'
import {Pressable, StyleSheet, View} from 'react-native'
import Animated, {
  ReduceMotion,
  useAnimatedStyle,
  useReducedMotion,
  useSharedValue,
  withDelay,
  withSpring,
  withTiming,
} from 'react-native-reanimated'
import {systemCopy} from '@/i18n/systemCopy'
import {announce} from '@/platform/announce'
import {Text} from '@/ui/Text'
import {radii, type ThemePalette} from '@/ui/theme/palettes'
import {useThemedStyles} from '@/ui/theme/ThemeProvider'
import {newestFirst} from './mergeNotifications'
import {isDangerNotification} from './kinds'
import {getNotificationTitle, NotificationText} from './NotificationText'
import type {NotificationRecord, RealtimeArrival} from './types'

const MAX_CARDS = 3
export const STACK_CARD_HEIGHT = 84
/** How much of each card is visible below the one in front of it. */
const CARD_OFFSET = 14
const SCALE_STEP = 0.025
/** Longer texts are truncated; a press on the card shows them in full. */
const MAX_LINES = 8
/** Delay between the animations of one card and the next. */
const STAGGER_MS = 45
const SPRING = {damping: 18, stiffness: 260, mass: 0.72, overshootClamping: true}

const unreadFirst = (one: NotificationRecord, other: NotificationRecord) =>
  Number(one.isRead) - Number(other.isRead) || newestFirst(one, other)

interface NotificationsStackProps {
  notifications: readonly NotificationRecord[]
  now: Date
  /** The latest notification that arrived while the app was open. Its card is animated. */
  arrival: RealtimeArrival | null
  onPress: () => void
}

/** Shows the most important notifications as a stack of cards, and how many others there are. */
export function NotificationsStack({
  notifications,
  now,
  arrival,
  onPress,
}: NotificationsStackProps) {
  const styles = useThemedStyles(stackStyles)
  const copy = systemCopy.notificationsPopover
  const shown = notifications.toSorted(unreadFirst).slice(0, MAX_CARDS)
  const others = notifications.length - shown.length
  const announceArrival = useEffectEvent(() => {
    const arrived = notifications.find(({id}) => id === arrival?.notificationId)
    if (arrived) announce([...new Set([getNotificationTitle(arrived), arrived.message])].join('. '))
  })
  const sequence = arrival?.sequence
  useEffect(() => {
    if (sequence !== undefined) announceArrival()
  }, [sequence])
  return (
    <Pressable
      accessibilityRole="button"
      accessibilityLabel={copy.openStackLabel(shown.length, notifications.length)}
      accessibilityHint={copy.openStackHint}
      onPress={onPress}
    >
      <View style={{paddingBottom: (shown.length - 1) * CARD_OFFSET}}>
        {shown.map((notification, index) => (
          <StackCard
            key={notification.id}
            notification={notification}
            index={index}
            now={now}
            arrival={arrival}
            behind={shown.length - 1}
          />
        ))}
      </View>
      {others > 0 && (
        <View aria-hidden importantForAccessibility="no-hide-descendants" style={styles.more}>
          <Text style={styles.moreText}>{copy.more(others)}</Text>
        </View>
      )}
    </Pressable>
  )
}

interface StackCardProps extends Omit<NotificationsStackProps, 'notifications' | 'onPress'> {
  notification: NotificationRecord
  /** 0 is the front card, whose text determines the height of all cards. */
  index: number
  /** Number of cards behind the front one. */
  behind: number
}

function StackCard({notification, index, behind, now, arrival}: StackCardProps) {
  const styles = useThemedStyles(stackStyles)
  const {isRead} = notification
  const isArriving = index === 0 && arrival?.notificationId === notification.id
  const motion = useCardMotion(index, arrival, isArriving)
  return (
    <Animated.View
      testID={isArriving ? 'notification-realtime-arrival' : undefined}
      style={[
        styles.card,
        {zIndex: MAX_CARDS - index},
        index > 0 && [styles.behind, {bottom: behind * CARD_OFFSET}],
        !isRead && styles.unread,
        !isRead && isDangerNotification(notification) && styles.danger,
        motion,
      ]}
    >
      <View style={index > 0 && styles.textBehind}>
        <NotificationText notification={notification} now={now} maxLines={MAX_LINES} />
      </View>
    </Animated.View>
  )
}

/**
 * Animates an arriving card from above, and the others to their new positions, one after the other.
 */
function useCardMotion(index: number, arrival: RealtimeArrival | null, isArriving: boolean) {
  const isReducedMotion = useReducedMotion()
  const slidesIn = isArriving && !isReducedMotion
  const offset = useSharedValue(slidesIn ? -32 : index * CARD_OFFSET)
  const scale = useSharedValue(slidesIn ? 0.94 : 1 - index * SCALE_STEP)
  const opacity = useSharedValue(slidesIn ? 0 : 1)
  const lastArrival = useRef(0)

  useEffect(() => {
    if (!isArriving) {
      const delay = arrival ? index * STAGGER_MS : 0
      offset.set(withDelay(delay, withSpring(index * CARD_OFFSET, SPRING)))
      scale.set(withDelay(delay, withSpring(1 - index * SCALE_STEP, SPRING)))
      return
    }
    if (!arrival || arrival.sequence === lastArrival.current) return
    lastArrival.current = arrival.sequence
    offset.set(isReducedMotion ? 0 : -32)
    scale.set(isReducedMotion ? 1 : 0.94)
    opacity.set(0)
    offset.set(withSpring(0, SPRING))
    scale.set(withSpring(1, SPRING))
    // With reduced motion, the card only fades in.
    opacity.set(
      withTiming(1, {duration: isReducedMotion ? 140 : 180, reduceMotion: ReduceMotion.Never}),
    )
  }, [arrival, index, isArriving, isReducedMotion, offset, scale, opacity])

  return useAnimatedStyle(() => ({
    opacity: opacity.get(),
    transform: [{translateY: offset.get()}, {scale: scale.get()}],
  }))
}

const stackStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    card: {
      minHeight: STACK_CARD_HEIGHT,
      justifyContent: 'center',
      paddingHorizontal: 14,
      paddingVertical: 10,
      borderRadius: radii.lg,
      borderWidth: 1,
      borderColor: colors.cream,
      backgroundColor: colors.background,
      boxShadow: '0 8px 24px rgba(17, 24, 39, 0.12)',
      pointerEvents: 'none',
    },
    behind: {position: 'absolute', top: 0, left: 0, right: 0},
    // Clips texts that are longer than that of the front card.
    textBehind: {flexShrink: 1, overflow: 'hidden'},
    unread: {backgroundColor: colors.surface},
    danger: {backgroundColor: colors.roseSoft, borderColor: colors.roseSoft},
    // Needs its own background, because it covers the screen's content.
    more: {
      alignSelf: 'center',
      marginTop: 6,
      paddingHorizontal: 10,
      paddingVertical: 3,
      borderRadius: radii.round,
      backgroundColor: colors.surface,
      boxShadow: '0 2px 8px rgba(17, 24, 39, 0.12)',
    },
    moreText: {fontSize: 12, lineHeight: 16, color: colors.muted},
  })
