import {Pressable, StyleSheet, View} from 'react-native'
import {useTranslation} from '@/i18n/i18n'
import {descriptionProps} from '@/ui/descriptionProps'
import type {ThemePalette} from '@/ui/theme/palettes'
import {useThemedStyles} from '@/ui/theme/ThemeProvider'
import {isDangerNotification} from './kinds'
import {getMessageId, getNotificationTitle, NotificationText} from './NotificationText'
import {isOpenable} from './openable'
import type {NotificationRecord} from './types'

export interface NotificationItemProps {
  notification: NotificationRecord
  now: Date
  onActivate: (notification: NotificationRecord) => void
  canOpenNotification?: (notification: NotificationRecord) => boolean
}

/**
 * A row in the notification center. A press opens the notification's record, if there is one, and
 * marks the notification as read.
 */
export function NotificationItem({
  notification,
  now,
  onActivate,
  canOpenNotification,
}: NotificationItemProps) {
  const {t} = useTranslation()
  const styles = useThemedStyles(itemStyles)
  const {isRead} = notification
  const urgent = !isRead && isDangerNotification(notification)
  const text = <NotificationText notification={notification} now={now} urgent={urgent} />

  const canOpen = isOpenable(notification, canOpenNotification)
  const title = getNotificationTitle(notification)
  const {message} = notification
  const description =
    message && message !== title ? descriptionProps(message, getMessageId(notification)) : undefined
  if (isRead && !canOpen) {
    return (
      <View accessible accessibilityLabel={title} {...description} style={styles.item}>
        {text}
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
      {...description}
      onPress={() => onActivate(notification)}
      style={({pressed}) => [
        styles.item,
        !isRead && styles.unread,
        urgent && styles.urgent,
        pressed && {opacity: 0.7},
      ]}
    >
      {text}
    </Pressable>
  )
}

const itemStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    item: {
      minHeight: 69,
      justifyContent: 'center',
      paddingHorizontal: 14,
      paddingVertical: 12,
      backgroundColor: colors.background,
    },
    unread: {backgroundColor: colors.surface},
    urgent: {backgroundColor: colors.roseSoft},
  })
