import {Pressable, StyleSheet, View} from 'react-native'
import {formatDate, formatRelativeDay, formatTime, isSameLocalDay} from '@/i18n/dates'
import {useTranslation} from '@/i18n/i18n'
import {Text} from '@/ui/Text'
import type {ThemePalette} from '@/ui/theme/palettes'
import {useThemedStyles} from '@/ui/theme/ThemeProvider'
import type {NotificationRecord} from './types'

/** Title, time and message, as the popover and the center show them. */
export function NotificationText({notification}: {notification: NotificationRecord}) {
  const styles = useThemedStyles(textStyles)
  const {title, message, timestamp, isRead} = notification
  return (
    <>
      <View style={styles.head}>
        <Text numberOfLines={1} style={[styles.title, isRead && styles.read]}>
          {title}
        </Text>
        <Text style={styles.time}>
          {isSameLocalDay(timestamp)
            ? formatTime(timestamp)
            : (formatRelativeDay(timestamp) ?? formatDate(timestamp))}
        </Text>
      </View>
      <Text numberOfLines={2} style={styles.message}>
        {message}
      </Text>
    </>
  )
}

interface NotificationRowProps {
  notification: NotificationRecord
  canOpen: boolean
  onActivate: (notification: NotificationRecord) => void
}

/** A press opens what the notification is about, or at least marks it read. */
export function NotificationRow({notification, canOpen, onActivate}: NotificationRowProps) {
  const {t} = useTranslation()
  const styles = useThemedStyles(rowStyles)
  const {title, isRead} = notification
  if (isRead && !canOpen) {
    return (
      <View style={styles.row}>
        <NotificationText notification={notification} />
      </View>
    )
  }
  const label = isRead
    ? t('notificationsHeader.open', {title})
    : canOpen
      ? t('notificationsHeader.unreadOpen', {title})
      : t('notificationsHeader.unreadMarkRead', {title})
  return (
    <Pressable
      accessibilityRole="button"
      accessibilityLabel={label}
      onPress={() => onActivate(notification)}
      style={({pressed}) => [styles.row, !isRead && styles.unread, pressed && {opacity: 0.7}]}
    >
      <NotificationText notification={notification} />
    </Pressable>
  )
}

const textStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    head: {flexDirection: 'row', alignItems: 'baseline', gap: 8},
    title: {flex: 1, fontSize: 14, lineHeight: 19, fontWeight: '600', color: colors.ink},
    read: {fontWeight: '400', color: colors.muted},
    time: {fontSize: 11, lineHeight: 15, color: colors.muted},
    message: {marginTop: 2, fontSize: 13, lineHeight: 18, color: colors.muted},
  })

const rowStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    row: {
      minHeight: 69,
      justifyContent: 'center',
      paddingHorizontal: 14,
      paddingVertical: 12,
      borderBottomWidth: 1,
      borderBottomColor: colors.border,
    },
    unread: {backgroundColor: colors.surface},
  })
