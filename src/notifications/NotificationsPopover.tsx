import {ActivityIndicator, Pressable, StyleSheet, useWindowDimensions, View} from 'react-native'
import Animated, {FadeInUp, FadeOutUp} from 'react-native-reanimated'
import {systemCopy} from '@/i18n/systemCopy'
import {Text} from '@/ui/Text'
import {radii, type ThemePalette} from '@/ui/theme/palettes'
import {useColors, useThemedStyles} from '@/ui/theme/ThemeProvider'
import {useBackKey} from '@/ui/useBackKey'
import {WindowBackdrop} from '@/ui/WindowBackdrop'
import {NotificationText} from './NotificationRow'
import type {NotificationRecord, RealtimeArrival} from './types'

export interface NotificationsPopoverProps {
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

const SHOWN = 3
const MAX_WIDTH = 280

/** The newest notifications under the bell; a press anywhere on them opens the center. */
export function NotificationsPopover({
  visible,
  top,
  onClose,
  ...content
}: NotificationsPopoverProps) {
  const {width, height} = useWindowDimensions()
  const canClose = visible && onClose !== undefined
  useBackKey(canClose, () => onClose?.())
  return (
    <View style={[layerStyles.layer, {top}]}>
      {canClose && (
        // Reaches past the header on all sides.
        <View
          style={[
            layerStyles.around,
            {top: -height, height: 2 * height, left: -width, right: -width},
          ]}
        >
          <WindowBackdrop onPress={onClose} />
        </View>
      )}
      {visible && (
        <Animated.View
          entering={FadeInUp.duration(180)}
          exiting={FadeOutUp.duration(200)}
          style={{width: Math.min(MAX_WIDTH, Math.max(width - 24, 0))}}
        >
          <PopoverCard {...content} />
        </Animated.View>
      )}
    </View>
  )
}

function PopoverCard({
  notifications,
  isLoading,
  hasError,
  hasLoaded,
  realtimeArrival,
  onOpenCenter,
}: Omit<NotificationsPopoverProps, 'visible' | 'top' | 'onClose'>) {
  const colors = useColors()
  const styles = useThemedStyles(cardStyles)
  const copy = systemCopy.notificationsPopover
  const shown = notifications.slice(0, SHOWN)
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
      accessibilityLabel={
        shown.length > 0 ? copy.openStackLabel(shown.length, notifications.length) : state
      }
      accessibilityHint={shown.length > 0 ? copy.openStackHint : copy.openHint}
      onPress={onOpenCenter}
      style={styles.card}
    >
      {shown.map(notification => (
        <View
          key={notification.id}
          style={[
            styles.item,
            notification.id === realtimeArrival?.notificationId && styles.arrival,
          ]}
        >
          <NotificationText notification={notification} />
        </View>
      ))}
      {shown.length === 0 && (
        <View style={styles.state}>
          {isLoading && <ActivityIndicator size="small" color={colors.muted} />}
          <Text style={styles.stateText}>{state}</Text>
        </View>
      )}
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
    card: {
      minHeight: 84,
      justifyContent: 'center',
      overflow: 'hidden',
      borderRadius: radii.lg,
      borderWidth: 1,
      borderColor: colors.cream,
      backgroundColor: colors.surface,
      boxShadow: '0 8px 24px rgba(17,24,39,0.12)',
    },
    item: {paddingHorizontal: 14, paddingVertical: 10},
    arrival: {backgroundColor: colors.amberSoft},
    state: {
      flexDirection: 'row',
      alignItems: 'center',
      justifyContent: 'center',
      gap: 8,
      padding: 14,
    },
    stateText: {flexShrink: 1, fontSize: 13, lineHeight: 18, color: colors.muted},
  })
