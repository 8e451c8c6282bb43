/*
 * Lays out a screen as an optional header, the children and an optional spacer, inside the left
 * and right safe areas. The same content goes into a scroll view or a plain view. The refresh and
 * pull props have the names that usePullRefresh returns, so its result can be spread here.
 */
import type {ReactNode} from 'react'
import {
  type NativeScrollEvent,
  type NativeSyntheticEvent,
  RefreshControl,
  ScrollView,
  View,
} from 'react-native'
import {SafeAreaView} from 'react-native-safe-area-context'
import {Text} from '../Text'
import {useThemedStyles} from '../theme/ThemeProvider'
import {kitStyles} from './kitStyles'
import {pullToRefreshProps} from './pullToRefreshProps'

interface ScreenProps {
  /**
   * Shown only with showHeader, as are the subtitle and the action.
   */
  title?: string
  subtitle?: string
  children?: ReactNode
  /** If false, the content neither scrolls nor has pull-to-refresh. */
  scroll?: boolean
  action?: ReactNode
  /** Adds space at the end, so the tab bar doesn't cover the content. */
  footerSpace?: boolean
  showHeader?: boolean
  /**
   * The caller must keep this true until its load ends, because the screen holds no refresh state
   * itself.
   */
  refreshing?: boolean
  /**
   * Without it there is no refresh control.
   */
  onRefresh?: () => void
  /**
   * Called when any drag of the scroll view begins, not only one that starts at the top.
   */
  onPullBegin?: () => void
  onPullEnd?: () => void
  onPullScroll?: (event: NativeSyntheticEvent<NativeScrollEvent>) => void
}

/** Layout of a tab's screen. The app header above it handles the top safe area. */
export function Screen({
  title,
  subtitle,
  children,
  scroll = true,
  action,
  footerSpace = true,
  showHeader = true,
  refreshing = false,
  onRefresh,
  onPullBegin,
  onPullEnd,
  onPullScroll,
}: ScreenProps) {
  const styles = useThemedStyles(kitStyles)
  const content = (
    <>
      {showHeader && (
        <View style={styles.screenHeader}>
          <View style={styles.screenHeaderText}>
            <Text accessibilityRole="header" style={styles.screenTitle}>
              {title}
            </Text>
            {subtitle ? <Text style={styles.screenSubtitle}>{subtitle}</Text> : null}
          </View>
          {action ? <View style={styles.screenAction}>{action}</View> : null}
        </View>
      )}
      {children}
      {footerSpace && <View style={styles.screenFooter} />}
    </>
  )
  // Changing scroll while mounted swaps the parent's element type, so React mounts the children
  // anew and their state is lost. Scroll events are throttled to one per 16 ms, about one per
  // frame at 60 Hz, and only if there is a handler for them.
  return (
    <SafeAreaView edges={['left', 'right']} style={styles.safeArea}>
      {scroll ? (
        <ScrollView
          style={styles.screen}
          contentContainerStyle={styles.screenContent}
          showsVerticalScrollIndicator={false}
          onScrollBeginDrag={onPullBegin}
          onScrollEndDrag={onPullEnd}
          onScroll={onPullScroll}
          scrollEventThrottle={onPullScroll && 16}
          refreshControl={
            onRefresh && (
              <RefreshControl
                refreshing={refreshing}
                onRefresh={onRefresh}
                {...pullToRefreshProps}
              />
            )
          }
        >
          {content}
        </ScrollView>
      ) : (
        <View style={[styles.screen, styles.screenContent]}>{content}</View>
      )}
    </SafeAreaView>
  )
}
