import {BottomSheetScrollView} from '@gorhom/bottom-sheet'
import {ActivityIndicator, Pressable, StyleSheet, View} from 'react-native'
import {useSafeAreaInsets} from 'react-native-safe-area-context'
import {useTranslation} from '@/i18n/i18n'
import {BottomSheet} from '@/ui/BottomSheet'
import {Text} from '@/ui/Text'
import type {ThemePalette} from '@/ui/theme/palettes'
import {useColors, useThemedStyles} from '@/ui/theme/ThemeProvider'
import {NotificationRow} from './NotificationRow'
import type {NotificationRecord} from './types'

export interface NotificationCenterProps {
  visible: boolean
  /** Newest first. */
  notifications: readonly NotificationRecord[]
  unreadCount: number
  isLoading: boolean
  isLoadingMore: boolean
  hasMore: boolean
  hasError: boolean
  hasLoaded: boolean
  onClose: () => void
  onRetry: () => void
  onLoadMore: () => void
  onActivate: (notification: NotificationRecord) => void
  /** Whether the notification has a screen to go to. */
  canOpenNotification: (notification: NotificationRecord) => boolean
  onMarkAllAsRead: () => void
}

const SNAP_POINTS = ['93%']

/** The account's notifications, in a sheet over the app. */
export function NotificationCenter(props: NotificationCenterProps) {
  const {t} = useTranslation()
  const styles = useThemedStyles(centerStyles)
  const {unreadCount} = props
  return (
    <BottomSheet
      visible={props.visible}
      onClose={props.onClose}
      snapPoints={SNAP_POINTS}
      title={t('notificationsHeader.title')}
      backdropOpacity={0.28}
      backdropLabel={t('notificationsHeader.close')}
    >
      <View style={styles.header}>
        <Text accessibilityRole="header" style={styles.title}>
          {t('notificationsHeader.title')}
        </Text>
        {unreadCount > 0 && (
          <Pressable
            accessibilityRole="button"
            accessibilityLabel={t('notificationsHeader.readAllA11y')}
            hitSlop={12}
            onPress={props.onMarkAllAsRead}
            style={({pressed}) => pressed && {opacity: 0.7}}
          >
            <Text style={styles.action}>{t('notificationsHeader.readAll')}</Text>
          </Pressable>
        )}
      </View>
      <CenterBody {...props} />
    </BottomSheet>
  )
}

function CenterBody({
  notifications,
  isLoading,
  isLoadingMore,
  hasMore,
  hasError,
  hasLoaded,
  onRetry,
  onLoadMore,
  onActivate,
  canOpenNotification,
}: NotificationCenterProps) {
  const {t} = useTranslation()
  const colors = useColors()
  const styles = useThemedStyles(centerStyles)
  const insets = useSafeAreaInsets()

  if (notifications.length === 0) {
    if (isLoading || !(hasError || hasLoaded)) {
      return <ActivityIndicator color={colors.muted} style={styles.state} />
    }
    if (hasError) {
      return (
        <Pressable accessibilityRole="button" onPress={onRetry} style={styles.state}>
          <Text style={styles.stateText}>{t('notificationsHeader.loadFailed')}</Text>
        </Pressable>
      )
    }
    return (
      <View style={styles.state}>
        <Text style={styles.stateText}>{t('notificationsHeader.empty')}</Text>
      </View>
    )
  }
  return (
    <BottomSheetScrollView
      showsVerticalScrollIndicator={false}
      contentContainerStyle={{paddingBottom: insets.bottom + 16}}
    >
      {notifications.map(notification => (
        <NotificationRow
          key={notification.id}
          notification={notification}
          canOpen={canOpenNotification(notification)}
          onActivate={onActivate}
        />
      ))}
      {hasMore && (
        <Pressable
          accessibilityRole="button"
          disabled={isLoadingMore}
          onPress={onLoadMore}
          style={styles.more}
        >
          {isLoadingMore ? (
            <ActivityIndicator color={colors.muted} />
          ) : (
            <Text style={styles.action}>{t('notificationsHeader.showPrevious')}</Text>
          )}
        </Pressable>
      )}
    </BottomSheetScrollView>
  )
}

const centerStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    header: {
      flexDirection: 'row',
      alignItems: 'center',
      justifyContent: 'space-between',
      gap: 12,
      paddingHorizontal: 16,
      paddingBottom: 12,
      borderBottomWidth: 1,
      borderBottomColor: colors.cream,
    },
    title: {flexShrink: 1, fontSize: 20, lineHeight: 26, fontWeight: '600', color: colors.ink},
    action: {fontSize: 13, lineHeight: 18, fontWeight: '500', color: colors.ink},
    state: {alignItems: 'center', justifyContent: 'center', paddingHorizontal: 24, minHeight: 180},
    stateText: {fontSize: 14, lineHeight: 20, textAlign: 'center', color: colors.muted},
    more: {minHeight: 52, alignItems: 'center', justifyContent: 'center'},
  })
