/*
 * Renders the brand and three buttons above the tabs, together with the notifications popover and
 * the full notification list that the bell leads to. The path and the window width select one
 * layout object, which is handed down so that the parts' sizes fit together.
 * `useHeaderNotifications` owns the list and decides which surface is shown; the header only
 * passes its values and callbacks on. The settings' data is requested in the background once the
 * session is ready.
 */
import {usePathname, useRouter} from 'expo-router'
import History from 'lucide-react-native/icons/history'
import Settings from 'lucide-react-native/icons/settings'
import {type ReactNode, useEffect} from 'react'
import {
  Image,
  Pressable,
  type PressableProps,
  StyleSheet,
  useWindowDimensions,
  View,
} from 'react-native'
import {SafeAreaView} from 'react-native-safe-area-context'
import {useAuth} from '@/auth/AuthProvider'
import {useTranslation} from '@/i18n/i18n'
import {preloadSettingsData} from '@/settings/settingsCache'
import {useSettingsSheet} from '@/settings/SettingsSheetProvider'
import {Text} from '@/ui/Text'
import {useTheme} from '@/ui/theme/ThemeProvider'
import {lazyComponent} from '@/ui/lazyComponent'
import {centeredColumnStyle} from '../centeredColumnStyle'
import {formatBadgeCount} from '../formatBadgeCount'
import {BellIcon} from './BellIcon'
import {getBellBadgePosition, type HeaderLayout, getHeaderLayout} from './headerLayout'
import {useHeaderNotifications} from './useHeaderNotifications'

/**
 * The dynamic import keeps the module out of the header's own static imports. The string names the
 * export to take from it and has to change along with that export.
 */
const NotificationCenter = lazyComponent(
  () => import('@/notifications/NotificationCenter'),
  'NotificationCenter',
)
const NotificationsPopover = lazyComponent(
  () => import('@/notifications/NotificationsPopover'),
  'NotificationsPopover',
)

/**
 * The keys have to match the theme's `mode`, which indexes this table in `Brand`. The paths must
 * be literals, because the bundler resolves them at build time.
 */
const LOGOS = {
  light: require('../../../assets/images/logo.png'),
  dark: require('../../../assets/images/logo-dark.png'),
}

/** The header above every tab: the logo on the left; activity, notifications and settings on the right. */
export function MobileHeader() {
  const {t} = useTranslation()
  const {colors} = useTheme()
  const {width} = useWindowDimensions()
  const router = useRouter()
  // Selects the layout, and its last segment goes to `centeredColumnStyle`: '/tasks' gives
  // 'tasks'. A path without a slash would be passed whole, since an index of -1 plus 1 is 0.
  const path = usePathname()
  // Worked out on each render, so turning the device or switching tabs changes the sizes at once.
  const layout = getHeaderLayout(path, width)
  const {openSettings} = useSettingsSheet()
  // `list` holds the data and its requests, `shown` tells what is visible, and `surfaces` opens
  // and closes it. The popover and the full list read from the same `list`, so their contents and
  // the badge agree.
  const {list, shown, surfaces, canOpenNotification, activateNotification} =
    useHeaderNotifications()
  usePreloadSettings()

  const {notifications, unreadCount, isLoading, hasError, hasLoaded} = list
  // The popover has more than an open and a closed state: it gets a close callback only in the
  // 'manual' one. The bell's expanded state follows this value too, so it also reports a popover
  // that wasn't opened by hand.
  const isPopoverOpen = shown.popover !== 'closed'
  return (
    <SafeAreaView
      edges={['top', 'left', 'right']}
      style={[styles.container, {backgroundColor: colors.background}]}
    >
      <View
        style={[
          styles.row,
          centeredColumnStyle(path.slice(path.lastIndexOf('/') + 1)),
          {
            height: layout.height,
            paddingHorizontal: layout.sides,
            paddingTop: layout.top,
            paddingBottom: layout.bottom,
          },
        ]}
      >
        <Brand layout={layout} />
        <View style={styles.buttons}>
          <HeaderButton
            layout={layout}
            accessibilityLabel={t('a11y.openActivity')}
            onPress={() => router.push('/activity')}
          >
            <History size={layout.activity} color={colors.ink} strokeWidth={2.15} />
          </HeaderButton>
          <HeaderButton
            layout={layout}
            accessibilityLabel={
              unreadCount > 0
                ? t('notificationsHeader.unread', {count: unreadCount})
                : t('notificationsHeader.title')
            }
            aria-expanded={isPopoverOpen}
            onPress={surfaces.openNotifications}
          >
            <View>
              <BellIcon size={layout.bell} />
            </View>
            <UnreadBadge layout={layout} unread={unreadCount} />
          </HeaderButton>
          <HeaderButton
            layout={layout}
            accessibilityLabel={t('a11y.openSettings')}
            onPress={() => openSettings()}
          >
            <Settings size={layout.settings} color={colors.ink} strokeWidth={2.2} />
          </HeaderButton>
        </View>
        <NotificationsPopover
          visible={isPopoverOpen}
          notifications={notifications}
          isLoading={isLoading}
          hasError={hasError}
          hasLoaded={hasLoaded}
          realtimeArrival={shown.shownArrival}
          top={layout.popoverTop}
          onOpenCenter={surfaces.openNotificationCenter}
          onClose={shown.popover === 'manual' ? surfaces.closeAll : undefined}
        />
      </View>
      <NotificationCenter
        visible={shown.centerVisible}
        notifications={notifications}
        unreadCount={unreadCount}
        isLoading={isLoading}
        isLoadingMore={list.isLoadingMore}
        hasMore={list.hasMore}
        hasError={hasError}
        hasLoaded={hasLoaded}
        onClose={surfaces.closeCenter}
        onRetry={() => void list.refresh(true)}
        onLoadMore={() => void list.loadMore()}
        onActivate={activateNotification}
        canOpenNotification={canOpenNotification}
        onMarkAllAsRead={() => void list.markAllAsRead()}
      />
    </SafeAreaView>
  )
}

/** Loads the settings' data in advance, so that they open without a loading state. */
function usePreloadSettings() {
  const {apiFetch, isAuthenticated, isBootstrapping, user} = useAuth()
  useEffect(() => {
    // Waits until the session has been restored, as the request needs its user and `apiFetch`. The
    // effect runs again when one of the dependencies changes, for example after a switch of user.
    // Nothing waits for the result here, which `void` makes explicit.
    if (isAuthenticated && !isBootstrapping) void preloadSettingsData(apiFetch, user)
  }, [apiFetch, isAuthenticated, isBootstrapping, user])
}

/**
 * In narrower windows, such as with a display zoom of 200 %, the app's name is hidden to make room for the
 * buttons.
 */
const MIN_WIDTH_FOR_NAME = 260

/**
 * Reads the window width itself, because hiding the name doesn't depend on the chosen layout: a
 * compact header shows it at 260 points and drops it at 259. The logo stays in either case.
 */
function Brand({layout}: {layout: HeaderLayout}) {
  const {mode, colors} = useTheme()
  const {width} = useWindowDimensions()
  return (
    <View style={styles.brand}>
      <Image source={LOGOS[mode]} resizeMode="contain" style={[styles.logo, layout.logo]} />
      {width >= MIN_WIDTH_FOR_NAME && (
        <Text style={[styles.brandWord, layout.brand, {color: colors.ink}]}>Tandeo</Text>
      )}
    </View>
  )
}

interface HeaderButtonProps extends PressableProps {
  layout: HeaderLayout
  /**
   * Optional in `PressableProps` but required here, since the buttons contain only icons and would
   * otherwise have no name for screen readers.
   */
  accessibilityLabel: string
  /**
   * Narrower than in `PressableProps`, which also accepts a function of the pressed state.
   */
  children: ReactNode
}

/**
 * The caller's props are spread first, so the role, the hit area and the style set here can't be
 * overridden from outside. In the compact layout the button is 36 points wide, and 4 more on
 * either side bring the touch area to 44, the width of a regular button.
 */
const HeaderButton = ({layout, children, ...rest}: HeaderButtonProps) => (
  <Pressable
    {...rest}
    accessibilityRole="button"
    hitSlop={layout.compact ? {left: 4, right: 4} : undefined}
    style={({pressed}) => [styles.button, layout.button, pressed && {opacity: 0.6}]}
  >
    {children}
  </Pressable>
)

/**
 * Lies over the bell's button, which is the parent its absolute position refers to. The count goes
 * into the position as well as the text, because a longer number needs another place or width.
 */
function UnreadBadge({layout, unread}: {layout: HeaderLayout; unread: number}) {
  // There is no text for a count of 0, and then no badge is drawn; 100 becomes '99+'.
  const text = formatBadgeCount(unread)
  if (!text) return null
  const {fontSize, lineHeight} = layout.badge
  return (
    <View style={[styles.badge, getBellBadgePosition(layout, unread)]}>
      <Text
        numberOfLines={1}
        // Not scaled, because the badge has a fixed size. Screen readers read the number with the bell.
        allowFontScaling={false}
        style={[styles.badgeText, {fontSize, lineHeight}]}
      >
        {text}
      </Text>
    </View>
  )
}

/**
 * Holds what doesn't depend on the layout; sizes come from the layout object and are placed after
 * these styles, so they win. The container's `zIndex` matters for the popover, which is rendered
 * inside it and reaches below the header. The badge's radius is far larger than its height, so its
 * ends stay round at any width.
 */
const styles = StyleSheet.create({
  container: {zIndex: 100},
  row: {width: '100%', flexDirection: 'row', alignItems: 'center', justifyContent: 'space-between'},
  brand: {flexDirection: 'row', alignItems: 'center', gap: 6},
  logo: {transform: [{translateY: -2}]},
  // The last letter is wider than its text box and would be cut off.
  brandWord: {
    paddingRight: 8,
    marginRight: -8,
    fontFamily: 'PlushTrialMedium',
    letterSpacing: 0,
  },
  buttons: {flexDirection: 'row', gap: 4},
  button: {alignItems: 'center', justifyContent: 'center', borderRadius: 12},
  badge: {
    position: 'absolute',
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 999,
    backgroundColor: '#D94B3D',
  },
  badgeText: {fontWeight: '800', fontVariant: ['tabular-nums'], color: '#ffffff'},
})
