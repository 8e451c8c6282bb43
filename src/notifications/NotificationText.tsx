import {StyleSheet, View} from 'react-native'
import {Text} from '@/ui/Text'
import type {ThemePalette} from '@/ui/theme/palettes'
import {useThemedStyles} from '@/ui/theme/ThemeProvider'
import {useLargeText} from '@/ui/useLargeText'
import {formatNotificationTime} from './dateTexts'
import {NotificationTypeBadge} from './NotificationTypeBadge'
import type {NotificationRecord} from './types'

/** Returns the title, or else the message. */
export const getNotificationTitle = ({title, message}: NotificationRecord) =>
  title.trim() || message

export const getMessageId = ({id}: NotificationRecord) => `notification-message-${id}`

interface NotificationTextProps {
  notification: NotificationRecord
  now: Date
  /** With large text: the maximum number of lines for the title and for the message. */
  maxLines?: number
  /** Shows the time in red. */
  urgent?: boolean
}

/**
 * Type, title, time and message of a notification, used in the popover and in the notification
 * center.
 */
export function NotificationText({
  notification,
  now,
  maxLines,
  urgent = false,
}: NotificationTextProps) {
  const styles = useThemedStyles(textStyles)
  const {title, message, timestamp, isRead} = notification
  const hasTitle = title.trim() !== ''
  const isLarge = useLargeText()
  return (
    <View style={styles.row}>
      <NotificationTypeBadge notification={notification} />
      <View style={styles.texts}>
        <View style={[styles.head, isLarge && styles.largeHead]}>
          <Text
            numberOfLines={isLarge ? maxLines : hasTitle ? 1 : 3}
            style={[styles.title, isLarge && styles.largeTitle, isRead && styles.read]}
          >
            {getNotificationTitle(notification)}
          </Text>
          <Text style={[styles.time, isRead && styles.faint, urgent && styles.urgent]}>
            {formatNotificationTime(timestamp, now)}
          </Text>
        </View>
        {hasTitle && message !== '' && (
          <Text
            id={getMessageId(notification)}
            numberOfLines={isLarge ? maxLines : 2}
            style={[styles.message, isRead && styles.faint]}
          >
            {message}
          </Text>
        )}
      </View>
    </View>
  )
}

const textStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    row: {flexDirection: 'row', alignItems: 'flex-start', gap: 12},
    texts: {flex: 1, minWidth: 0},
    head: {flexDirection: 'row', alignItems: 'baseline', gap: 8},
    largeHead: {flexWrap: 'wrap'},
    // With large text, the time wraps below the title.
    largeTitle: {flexBasis: '100%'},
    title: {flex: 1, fontSize: 14, lineHeight: 19, fontWeight: '600', color: colors.ink},
    read: {fontWeight: '400', color: colors.muted},
    time: {flexShrink: 0, fontSize: 11, lineHeight: 15, color: colors.muted},
    message: {marginTop: 2, fontSize: 13, lineHeight: 18, color: colors.muted},
    faint: {color: colors.faint},
    urgent: {color: colors.rose},
  })
