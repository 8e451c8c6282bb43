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
import {nameOf, NotificationText} from './NotificationText'
import type {NotificationRecord, RealtimeArrival} from './types'

const SHOWN_AT_MOST = 3
export const STACK_CARD_HEIGHT = 84
/** How much of each card shows below the one in front. */
const STEP = 14
const SCALE_STEP = 0.025
/** The press on a card leads to the whole text. */
const MAX_LINES = 8
/** Between one card's moving back and the next one's. */
const STAGGER_MS = 45
const SPRING = {damping: 18, stiffness: 260, mass: 0.72, overshootClamping: true}

const unreadFirst = (one: NotificationRecord, other: NotificationRecord) =>
  Number(one.isRead) - Number(other.isRead) || newestFirst(one, other)

interface NotificationsStackProps {
  notifications: readonly NotificationRecord[]
  now: Date
  /** The one that has just come and is to be seen coming. */
  arrival: RealtimeArrival | null
  onPress: () => void
}

/** The most important notifications as cards one behind the other, and how many there are besides. */
export function NotificationsStack({
  notifications,
  now,
  arrival,
  onPress,
}: NotificationsStackProps) {
  const styles = useThemedStyles(stackStyles)
  const copy = systemCopy.notificationsPopover
  const shown = notifications.toSorted(unreadFirst).slice(0, SHOWN_AT_MOST)
  const others = notifications.length - shown.length
  const announceArrival = useEffectEvent(() => {
    const arrived = notifications.find(({id}) => id === arrival?.notificationId)
    if (arrived) announce([...new Set([nameOf(arrived), arrived.message])].join('. '))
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
      <View style={{paddingBottom: (shown.length - 1) * STEP}}>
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
  /** 0 in front: its text gives all of them their height. */
  index: number
  /** How many show below the one in front. */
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
        {zIndex: SHOWN_AT_MOST - index},
        index > 0 && [styles.behind, {bottom: behind * STEP}],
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

/** An arriving card comes in from above; the others spring to their places, one after the other. */
function useCardMotion(index: number, arrival: RealtimeArrival | null, isArriving: boolean) {
  const isCalm = useReducedMotion()
  const comesFromAbove = isArriving && !isCalm
  const offset = useSharedValue(comesFromAbove ? -32 : index * STEP)
  const scale = useSharedValue(comesFromAbove ? 0.94 : 1 - index * SCALE_STEP)
  const opacity = useSharedValue(comesFromAbove ? 0 : 1)
  const lastArrival = useRef(0)

  useEffect(() => {
    if (!isArriving) {
      const delay = arrival ? index * STAGGER_MS : 0
      offset.set(withDelay(delay, withSpring(index * STEP, SPRING)))
      scale.set(withDelay(delay, withSpring(1 - index * SCALE_STEP, SPRING)))
      return
    }
    if (!arrival || arrival.sequence === lastArrival.current) return
    lastArrival.current = arrival.sequence
    offset.set(isCalm ? 0 : -32)
    scale.set(isCalm ? 1 : 0.94)
    opacity.set(0)
    offset.set(withSpring(0, SPRING))
    scale.set(withSpring(1, SPRING))
    // Fading is what remains where less motion is wanted.
    opacity.set(withTiming(1, {duration: isCalm ? 140 : 180, reduceMotion: ReduceMotion.Never}))
  }, [arrival, index, isArriving, isCalm, offset, scale, opacity])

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
    // A longer text than the one in front must not show below it.
    textBehind: {flexShrink: 1, overflow: 'hidden'},
    unread: {backgroundColor: colors.surface},
    danger: {backgroundColor: colors.roseSoft, borderColor: colors.roseSoft},
    // It stands over whatever the screen shows there.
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
