import {useFocusEffect} from 'expo-router'
import {useCallback, useEffect, useState, useSyncExternalStore} from 'react'
import {ActivityIndicator, StyleSheet, useWindowDimensions, View} from 'react-native'
import {useAuth} from '@/auth/AuthProvider'
import {useApiFetchWithTimeout} from '@/auth/useApiFetchWithTimeout'
import {useDataSelector} from '@/data/context'
import {useTaskCardNow} from '@/i18n/minuteClock'
import {appState} from '@/platform/appState'
import {EmptyState} from '@/ui/kit/EmptyState'
import {ErrorBanner} from '@/ui/kit/ErrorBanner'
import {usePullRefresh} from '@/ui/kit/usePullRefresh'
import {GroupHeading} from '@/ui/listTools/GroupHeading'
import {ListTabs} from '@/ui/listTools/ListTabs'
import {TabScreenList} from '@/ui/listTools/TabScreenList'
import {useColors} from '@/ui/theme/ThemeProvider'
import {useLatestFunctions} from '@/ui/useLatestFunctions'
import {HUB_WIDTH} from '../hub/hubWidth'
import {HubHeading} from '../hub/HubHeading'
import {LoadingCard, RetryButton} from '../hub/HubStates'
import {ActivityCard} from './ActivityCard'
import {type ActivityRow, buildActivityRows} from './activityRows'
import {ActivitySummary} from './ActivitySummary'
import {activityCopy} from './copy'
import type {ActivityFilter} from './entries'
import {type ActivityFeedState, createActivityFeed} from './feed'

const LOAD_MORE_DISTANCE = 240
const ROOM_BELOW = 22

/** The feed of recent activity, both personal and in shared projects. */
export function ActivityLiveScreen() {
  const feed = useActivityFeed()
  const state = useSyncExternalStore(feed.subscribe, feed.get)
  const pullRefresh = usePullRefresh(feed.reload)
  const [filter, setFilter] = useState<ActivityFilter>('all')
  const {muted} = useColors()
  const rows = buildActivityRows(state.entries, filter, new Date(useTaskCardNow()))
  const retry = () => void feed.reload()
  useFillScreen(feed, state, rows.length)
  return (
    <TabScreenList
      rows={rows}
      typeOf={getRowType}
      renderRow={renderRow}
      maxWidth={HUB_WIDTH}
      roomBelow={ROOM_BELOW}
      pullRefresh={pullRefresh}
      nearEnd={{distance: LOAD_MORE_DISTANCE, onReach: () => void feed.loadMore()}}
      header={
        <>
          <HubHeading
            title={activityCopy.title}
            description={activityCopy.description}
            backLabel={activityCopy.goBack}
            backTestID="activity-back"
          />
          <ActivitySummary
            entries={state.entries}
            filter={filter}
            isKnown={state.loadStatus === 'ready' || state.loadStatus === 'partial'}
          />
          <FilterTabs filter={filter} onSelect={setFilter} />
          {state.loadStatus === 'partial' && (
            <ActivityPartialError errorMessage={state.errorMessage} onRetry={retry} />
          )}
        </>
      }
      placeholder={<NoRows state={state} onRetry={retry} />}
      footer={
        state.isLoadingMore && rows.length > 0 ? (
          <View testID="activity-loading-more" style={styles.loadingMore}>
            <ActivityIndicator size="small" color={muted} />
          </View>
        ) : undefined
      }
    />
  )
}

const MIN_ROW_HEIGHT = 40

/**
 * Loads more pages until the rows fill the screen. With a filter, a page may have too few rows to
 * scroll, and only scrolling would load the next page.
 */
function useFillScreen(
  feed: ReturnType<typeof createActivityFeed>,
  {entries, hasMore}: ActivityFeedState,
  rows: number,
) {
  const {height} = useWindowDimensions()
  const isShort = rows * MIN_ROW_HEIGHT < height
  useEffect(() => {
    // `entries` changes when a page has been loaded, which runs this effect again. A failed page
    // doesn't change it, so it isn't requested again at once.
    if (isShort && hasMore) void feed.loadMore()
  }, [feed, entries, isShort, hasMore])
}

const getRowType = ({type}: ActivityRow) => type

const renderRow = (row: ActivityRow) =>
  row.type === 'day' ? (
    <GroupHeading label={row.label} isFirst={row.isFirst} />
  ) : (
    <ActivityCard entry={row.entry} />
  )

/** Creates the feed, and reloads it when the screen is focused or the app becomes active. */
function useActivityFeed() {
  const {isAuthenticated, isBootstrapping, user} = useAuth()
  const apiFetch = useApiFetchWithTimeout()
  const workspaces = useDataSelector(data => data.workspaces)
  const isLoading = useDataSelector(data => data.isLoading)
  const {facts} = useLatestFunctions({facts: () => ({apiFetch, user, workspaces})})
  const [feed] = useState(() => createActivityFeed(facts))
  const canLoad = isAuthenticated && !isBootstrapping && !isLoading
  useFocusEffect(
    useCallback(() => {
      if (!canLoad) return
      void feed.reload()
      let last = appState.get()
      const stopWatching = appState.subscribe(next => {
        if (next === 'active' && last !== 'active') void feed.reload()
        last = next
      })
      return () => {
        stopWatching()
        feed.stop()
      }
    }, [feed, canLoad]),
  )
  return feed
}

interface FilterTabsProps {
  filter: ActivityFilter
  onSelect: (filter: ActivityFilter) => void
}

function FilterTabs({filter, onSelect}: FilterTabsProps) {
  const {width} = useWindowDimensions()
  const {filters} = activityCopy
  const tab = (
    value: ActivityFilter,
    label: string,
    accessibilityLabel: string,
    share: number,
  ) => ({
    value,
    label,
    accessibilityLabel,
    share,
    testID: `activity-filter-${value}`,
  })
  return (
    <View style={styles.filters}>
      <ListTabs
        tabs={[
          tab('all', filters.all, filters.allA11y, 0.6),
          tab('task', filters.tasks, filters.tasksA11y, 0.92),
          tab('event', filters.calendar, filters.calendarA11y, 1.25),
          tab('note', filters.notes, filters.notesA11y, 0.98),
          tab('phase', filters.projects, filters.projectsA11y, 1.12),
        ]}
        currentTab={filter}
        onSelectTab={onSelect}
        inactiveTone="muted"
        skipsFirstAnimation
        labelFontSize={width <= 350 ? 11 : undefined}
      />
    </View>
  )
}

/** The loading, error or empty state of the activity list. */
function NoRows({state, onRetry}: {state: ActivityFeedState; onRetry: () => void}) {
  const {loadStatus, entries, errorMessage, hasMore} = state
  if (loadStatus === 'error') {
    return <ActivityLoadError errorMessage={errorMessage} onRetry={onRetry} />
  }
  if (state.isLoadingMore || (loadStatus === 'loading' && entries.length === 0)) {
    return <ActivityLoadingState />
  }
  if (loadStatus === 'partial' && (hasMore || entries.length === 0)) {
    return <ActivityPartialEmptyState onRetry={onRetry} />
  }
  return (
    <EmptyState
      icon="checkbox-marked-circle-outline"
      title={activityCopy.emptyTitle}
      text={activityCopy.emptyText}
    />
  )
}

const ActivityLoadingState = () => (
  <LoadingCard
    text={activityCopy.loading}
    accessibilityLabel={activityCopy.loadingA11y}
    testID="activity-loading"
  />
)

interface ActivityErrorProps {
  errorMessage: string | null
  onRetry: () => void
}

const ActivityLoadError = ({errorMessage, onRetry}: ActivityErrorProps) => (
  <View role="alert" testID="activity-load-error">
    <EmptyState
      icon="wifi-off"
      title={activityCopy.loadFailedTitle}
      text={errorMessage ?? activityCopy.tryAgain}
      action={<ActivityRetryButton onPress={onRetry} />}
    />
  </View>
)

/** The banner above the entries if some of them or their names are missing. */
const ActivityPartialError = ({errorMessage, onRetry}: ActivityErrorProps) => (
  <View testID="activity-partial-error" style={styles.banner}>
    <ErrorBanner
      text={errorMessage ?? activityCopy.partialError}
      action={<ActivityRetryButton onPress={onRetry} />}
      isActionBelow
    />
  </View>
)

const ActivityPartialEmptyState = ({onRetry}: Pick<ActivityErrorProps, 'onRetry'>) => (
  <View role="alert" testID="activity-partial-empty">
    <EmptyState
      icon="wifi-off"
      title={activityCopy.partialTitle}
      text={activityCopy.partialText}
      action={<ActivityRetryButton onPress={onRetry} />}
    />
  </View>
)

const ActivityRetryButton = ({onPress}: {onPress: () => void}) => (
  <RetryButton
    label={activityCopy.retry}
    accessibilityLabel={activityCopy.retryA11y}
    testID="activity-retry"
    onPress={onPress}
  />
)

const styles = StyleSheet.create({
  filters: {marginBottom: 14},
  banner: {marginBottom: 12},
  loadingMore: {minHeight: 44, alignItems: 'center', justifyContent: 'center'},
})
