import type {LucideIcon} from 'lucide-react-native'
import CalendarClock from 'lucide-react-native/icons/calendar-clock'
import CircleAlert from 'lucide-react-native/icons/circle-alert'
import Clock from 'lucide-react-native/icons/clock'
import Info from 'lucide-react-native/icons/info'
import TriangleAlert from 'lucide-react-native/icons/triangle-alert'
import {StyleSheet, View} from 'react-native'
import {AIIcon} from '@/ui/marks/AIIcon'
import type {ThemePalette} from '@/ui/theme/palettes'
import {useColors} from '@/ui/theme/ThemeProvider'
import {isDangerNotification, isKnownType, type NotificationType} from './kinds'
import type {NotificationRecord} from './types'

interface TypeBadge {
  icon: LucideIcon
  tone: keyof ThemePalette
  background: keyof ThemePalette
}

const defaultBadge: TypeBadge = {icon: Info, tone: 'muted', background: 'amberSoft'}
const badges: Record<Exclude<NotificationType, 'ai'>, TypeBadge> = {
  upcoming: {icon: Clock, tone: 'amber', background: 'amberSoft'},
  reminder: {icon: CalendarClock, tone: 'blue', background: 'blueSoft'},
  conflict: {icon: TriangleAlert, tone: 'rose', background: 'roseSoft'},
  overdue: {icon: CircleAlert, tone: 'rose', background: 'roseSoft'},
  system: defaultBadge,
}

const getNotificationTypeBadge = (type: string): TypeBadge =>
  isKnownType(type) && type !== 'ai' ? badges[type] : defaultBadge

/** Shows the icon of a notification's type, with a dot if it is unread. */
export function NotificationTypeBadge({notification}: {notification: NotificationRecord}) {
  const colors = useColors()
  const {type, isRead} = notification
  const {icon: Icon, tone, background} = getNotificationTypeBadge(type)
  const dot = isDangerNotification(notification) ? colors.rose : colors.amber
  return (
    <View style={[styles.box, type !== 'ai' && {backgroundColor: colors[background]}]}>
      {type === 'ai' ? (
        <AIIcon size={28} />
      ) : (
        <Icon size={14} strokeWidth={2} color={colors[tone]} />
      )}
      {!isRead && (
        <View style={[styles.dot, {backgroundColor: dot, borderColor: colors.surface}]} />
      )}
    </View>
  )
}

const styles = StyleSheet.create({
  box: {width: 28, height: 28, borderRadius: 10, alignItems: 'center', justifyContent: 'center'},
  // An 8-point dot with a 2-point border.
  dot: {
    position: 'absolute',
    top: -9,
    left: -9,
    width: 12,
    height: 12,
    borderRadius: 6,
    borderWidth: 2,
    pointerEvents: 'none',
  },
})
