/*
 * Renders the notification sheet: a header with the unread count, a row of tabs, and a body that
 * shows a spinner, a retry button, an empty state or the list. The notifications and loading flags
 * come in as props, and requests go back out through callbacks; the selected tab is the only state
 * held here. The body filters the notifications by tab, groups them by day and then picks one of
 * its four views, checking them in a fixed order.
 */
import Bell from 'lucide-react-native/icons/bell'
import {useState} from 'react'
import {ActivityIndicator, Pressable, StyleSheet, View} from 'react-native'
import {useTranslation} from '@/i18n/i18n'
import {BottomSheet} from '@/ui/BottomSheet'
import {Text} from '@/ui/Text'
import type {ThemePalette} from '@/ui/theme/palettes'
import {useColors, useThemedStyles} from '@/ui/theme/ThemeProvider'
import {useLargeText} from '@/ui/useLargeText'
import {NotificationCenterList} from './NotificationCenterList'
import {
  filterNotifications,
  groupNotificationsByDay,
  NOTIFICATION_TABS,
  type NotificationTab,
} from './notificationGroups'
import type {NotificationList, NotificationRecord} from './types'
import {useNotificationClock} from './useNotificationClock'

/**
 * The data props are picked from NotificationList, so a change of their types there carries over
 * to this sheet.
 */
interface NotificationCenterProps extends Pick<
  NotificationList,
  | 'notifications'
  | 'unreadCount'
  | 'isLoading'
  | 'isLoadingMore'
  | 'hasMore'
  | 'hasError'
  | 'hasLoaded'
> {
  visible: boolean
  onClose: () => void
  onRetry: () => void
  onLoadMore: () => void
  /**
   * Handed down through the list to each notification item.
   */
  onActivate: (notification: NotificationRecord) => void
  /** Returns whether the record that the notification refers to still exists. */
  canOpenNotification?: (notification: NotificationRecord) => boolean
  onMarkAllAsRead: () => void
}

/**
 * Kept outside the component, so the sheet gets the same array on every render.
 */
const SNAP_POINTS = ['93%']

/** The sheet with all notifications of the account. */
export function NotificationCenter(props: NotificationCenterProps) {
  const {t} = useTranslation()
  const colors = useColors()
  // Held above the BottomSheet, so the selected tab survives closing and reopening the sheet while
  // this component stays mounted.
  const [tab, setTab] = useState<NotificationTab>('all')
  return (
    <BottomSheet
      visible={props.visible}
      onClose={props.onClose}
      snapPoints={SNAP_POINTS}
      title={t('notificationsHeader.title')}
      backdropOpacity={0.28}
      backdropLabel={t('notificationsHeader.close')}
      backgroundStyle={{backgroundColor: colors.surface}}
      handleIndicatorStyle={handle}
    >
      <CenterHeader unreadCount={props.unreadCount} onMarkAllAsRead={props.onMarkAllAsRead} />
      <CenterTabs tab={tab} onSelect={setTab} />
      <CenterBody {...props} tab={tab} />
    </BottomSheet>
  )
}

const handle = {width: 42, height: 5}

type CenterHeaderProps = Pick<NotificationCenterProps, 'unreadCount' | 'onMarkAllAsRead'>

/**
 * The count and the button that marks everything as read appear only above zero. The count is
 * capped to keep the badge narrow: 99 shows as 99, 100 as 99+. With large text the row may wrap.
 */
function CenterHeader({unreadCount, onMarkAllAsRead}: CenterHeaderProps) {
  const {t} = useTranslation()
  const styles = useThemedStyles(centerStyles)
  const isLarge = useLargeText()
  return (
    <View style={[styles.header, isLarge && styles.largeHeader]}>
      <Text accessibilityRole="header" numberOfLines={1} style={styles.title}>
        {t('notificationsHeader.title')}
      </Text>
      {unreadCount > 0 && (
        <>
          <View style={styles.count}>
            <Text style={styles.countText}>{unreadCount > 99 ? '99+' : unreadCount}</Text>
          </View>
          <Pressable
            accessibilityRole="button"
            accessibilityLabel={t('notificationsHeader.readAllA11y')}
            hitSlop={14}
            onPress={onMarkAllAsRead}
            style={({pressed}) => [styles.readAll, pressed && {opacity: 0.7}]}
          >
            <Text numberOfLines={2} style={[styles.action, styles.readAllLabel]}>
              {t('notificationsHeader.readAll')}
            </Text>
          </Pressable>
        </>
      )}
    </View>
  )
}

interface CenterTabsProps {
  tab: NotificationTab
  onSelect: (tab: NotificationTab) => void
}

function CenterTabs({tab: selected, onSelect}: CenterTabsProps) {
  const {t} = useTranslation()
  const styles = useThemedStyles(centerStyles)
  // The Record type makes a tab without a label a compile error when NotificationTab gains a
  // member.
  const labels: Record<NotificationTab, string> = {
    all: t('notificationsHeader.tabAll'),
    events: t('notificationsHeader.tabEvents'),
    system: t('notificationsHeader.tabSystem'),
  }
  // The order on screen is that of NOTIFICATION_TABS, not of the labels above.
  return (
    <View accessibilityRole="tablist" style={styles.tabs}>
      {NOTIFICATION_TABS.map(tab => (
        <Pressable
          key={tab}
          accessibilityRole="tab"
          aria-selected={tab === selected}
          onPress={() => onSelect(tab)}
          style={styles.tab}
        >
          <Text numberOfLines={1} style={[styles.tabLabel, tab === selected && styles.tabSelected]}>
            {labels[tab]}
          </Text>
          {tab === selected && <View style={styles.tabBar} />}
        </Pressable>
      ))}
    </View>
  )
}

/**
 * The order of the checks matters: loading comes before the error, and both come before the empty
 * state. Loading and error views replace the body only while there are no notifications at all, so
 * a failed refresh doesn't hide those already loaded.
 */
function CenterBody({
  tab,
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
}: NotificationCenterProps & {tab: NotificationTab}) {
  const {t} = useTranslation()
  const {muted, faint} = useColors()
  const styles = useThemedStyles(centerStyles)
  // The same `now` goes to the grouping and to the list, so both work from one moment.
  const now = useNotificationClock(notifications)
  const groups = groupNotificationsByDay(filterNotifications(notifications, tab), now)

  // Also covers the time before the first request: with all three flags false, the spinner shows
  // instead of a false claim that there is nothing. Once `hasLoaded` is true and the other two are
  // false, the empty state shows. During a retry `isLoading` wins over an earlier error.
  if (notifications.length === 0 && (isLoading || !(hasError || hasLoaded))) {
    return (
      <View style={styles.state}>
        <ActivityIndicator size="small" color={muted} />
      </View>
    )
  }
  // The whole area is the retry button, not just the text.
  if (notifications.length === 0 && hasError) {
    return (
      <Pressable accessibilityRole="button" onPress={onRetry} style={styles.state}>
        <Text style={styles.stateText}>{t('notificationsHeader.loadFailed')}</Text>
      </Pressable>
    )
  }
  // Defined ahead of the two views that use it: the empty state and the footer of the list. While
  // a page loads, it is disabled and shows a spinner, but keeps its accessibility label.
  const olderButton = (label: string) => (
    <Pressable
      accessibilityRole="button"
      accessibilityLabel={label}
      disabled={isLoadingMore}
      onPress={onLoadMore}
      style={({pressed}) => [styles.older, pressed && {opacity: 0.7}]}
    >
      {isLoadingMore ? (
        <ActivityIndicator size="small" color={muted} />
      ) : (
        <Text style={styles.action}>{label}</Text>
      )}
    </Pressable>
  )
  // Tests the groups, not the notifications: with five notifications and none of them on the
  // system tab, the list is empty for that tab only.
  if (groups.length === 0) {
    // Older pages can still hold a match for this tab, so the button is offered here too. Without
    // it there would be no list to scroll and no way to load them.
    return (
      <View style={styles.state}>
        <View style={styles.bell}>
          <Bell size={26} strokeWidth={1.8} color={faint} />
        </View>
        <Text style={styles.stateText}>
          {t(tab === 'system' ? 'notificationsHeader.emptySystem' : 'notificationsHeader.empty')}
        </Text>
        {hasMore && olderButton(t('notificationsHeader.checkPrevious'))}
      </View>
    )
  }
  return (
    <NotificationCenterList
      // Remounts the list, so that each tab starts at the top.
      key={tab}
      groups={groups}
      now={now}
      onActivate={onActivate}
      canOpenNotification={canOpenNotification}
      footer={hasMore ? olderButton(t('notificationsHeader.showPrevious')) : undefined}
      onNearEnd={() => {
        // Scrolling can report the end many times in a row; the check on `isLoadingMore` stops
        // further requests once the parent has passed it as true.
        if (hasMore && !isLoadingMore) onLoadMore()
      }}
    />
  )
}

/**
 * Shared by the header, the tabs and the body; `action` styles both the button in the header and
 * the one for older notifications. The count has equal minimum width and height with half of that
 * as radius, so a single digit sits in a circle and longer text stretches it into a pill. The bar
 * under the selected tab is positioned absolutely, so that selecting a tab doesn't move its label.
 */
const centerStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    header: {
      flexDirection: 'row',
      alignItems: 'center',
      gap: 8,
      paddingHorizontal: 16,
      paddingBottom: 12,
      borderBottomWidth: 1,
      borderBottomColor: colors.cream,
    },
    largeHeader: {flexWrap: 'wrap'},
    title: {
      flexShrink: 0,
      maxWidth: '70%',
      fontSize: 20,
      lineHeight: 26,
      fontWeight: '600',
      color: colors.ink,
    },
    count: {
      minWidth: 22,
      height: 22,
      paddingHorizontal: 6,
      borderRadius: 11,
      alignItems: 'center',
      justifyContent: 'center',
      backgroundColor: colors.selectedFill,
    },
    countText: {fontSize: 11, lineHeight: 15, fontWeight: '600', color: colors.selectedInk},
    // A long label wraps onto a second line instead of truncating the title.
    readAll: {flexShrink: 1, marginLeft: 'auto'},
    readAllLabel: {textAlign: 'right'},
    action: {fontSize: 13, lineHeight: 18, fontWeight: '500', color: colors.ink},
    tabs: {flexDirection: 'row', paddingHorizontal: 16},
    tab: {flex: 1, minHeight: 44, alignItems: 'center', justifyContent: 'center'},
    tabLabel: {fontSize: 14, lineHeight: 19, color: colors.muted},
    tabSelected: {fontWeight: '600', color: colors.ink},
    tabBar: {
      position: 'absolute',
      left: 0,
      right: 0,
      bottom: 0,
      height: 2,
      borderRadius: 1,
      backgroundColor: colors.amber,
    },
    state: {
      alignItems: 'center',
      justifyContent: 'center',
      gap: 12,
      minHeight: 220,
      paddingHorizontal: 24,
    },
    stateText: {fontSize: 14, lineHeight: 20, textAlign: 'center', color: colors.muted},
    bell: {
      width: 56,
      height: 56,
      borderRadius: 18,
      alignItems: 'center',
      justifyContent: 'center',
      backgroundColor: colors.cream,
    },
    older: {minHeight: 52, alignItems: 'center', justifyContent: 'center', paddingHorizontal: 16},
  })
