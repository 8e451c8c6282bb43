import {useEffect, useState, useSyncExternalStore} from 'react'
import {StyleSheet, View} from 'react-native'
import {getUserFacingMessage, isRecord} from '@/auth/api/errors'
import {useAuth} from '@/auth/AuthProvider'
import {useApiFetchWithTimeout} from '@/auth/useApiFetchWithTimeout'
import {useDataSelector} from '@/data/context'
import {announce} from '@/platform/announce'
import {EmptyState} from '@/ui/kit/EmptyState'
import {ErrorBanner} from '@/ui/kit/ErrorBanner'
import {usePullRefresh} from '@/ui/kit/usePullRefresh'
import {TabScreenList} from '@/ui/listTools/TabScreenList'
import {useLatestFunctions} from '@/ui/useLatestFunctions'
import {HUB_WIDTH} from '../hub/hubWidth'
import {HubHeading} from '../hub/HubHeading'
import {LoadingCard, RetryButton} from '../hub/HubStates'
import type {TrashItem} from './api'
import {trashCopy} from './copy'
import {getTrashItemTitle} from './itemTexts'
import {createTrashStore, type TrashState} from './trash'
import {TrashActionSheet} from './TrashActionSheet'
import {TrashRow} from './TrashRow'

/** Lists deleted records, which can be restored. */
export function TrashView() {
  const {isAuthenticated, isBootstrapping} = useAuth()
  const apiFetch = useApiFetchWithTimeout()
  const {getFetch} = useLatestFunctions({getFetch: () => apiFetch})
  const [trash] = useState(() => createTrashStore(getFetch))
  const state = useSyncExternalStore(trash.subscribe, trash.get)
  const pullRefresh = usePullRefresh(trash.reload)
  const canLoad = isAuthenticated && !isBootstrapping
  const subscribeRealtime = useDataSelector(data => data.subscribeRealtime)
  useEffect(() => {
    if (!canLoad) return
    void trash.reload()
    // Reload when records are deleted or restored. Other devices do that, too, and a delete on this
    // device is only sent when it can't be undone any more.
    const stops = [
      subscribeRealtime('sync:event', change => {
        if (isRecord(change) && /\.(deleted|restored)$/.test(String(change.eventType)))
          trash.reloadSoon()
      }),
      // A snapshot arrives after changes to series and after a reconnect.
      subscribeRealtime('app:snapshot', trash.reloadSoon),
    ]
    return () => {
      stops.forEach(stop => stop())
      trash.stop()
    }
  }, [trash, canLoad, subscribeRealtime])

  const {items, status} = state
  const retry = () => void trash.reload()
  const {open, ...sheet} = useRestoreSheet(trash, state)
  return (
    <>
      <View testID={items.length > 0 ? 'trash-list' : undefined} style={styles.list}>
        <TabScreenList
          testID="trash-scroll"
          rows={items}
          typeOf={getRowType}
          renderRow={item => <TrashRow item={item} onPress={open} />}
          maxWidth={HUB_WIDTH}
          pullRefresh={pullRefresh}
          header={
            <>
              <HubHeading
                title={trashCopy.title}
                description={trashCopy.descriptionUnlimited}
                backLabel={trashCopy.back}
                backTestID="trash-back"
              />
              {status === 'partial' && <TrashPartialError onRetry={retry} />}
            </>
          }
          placeholder={
            status === 'loading' ? (
              <TrashLoadingState />
            ) : status === 'error' ? (
              <TrashErrorState onRetry={retry} />
            ) : (
              <TrashEmptyState />
            )
          }
        />
      </View>
      <TrashActionSheet {...sheet} />
    </>
  )
}

const getRowType = ({kind}: TrashItem) => kind

const TrashLoadingState = () => (
  <LoadingCard
    text={trashCopy.loading}
    accessibilityLabel={trashCopy.loadingA11y}
    testID="trash-loading"
  />
)

const TrashErrorState = ({onRetry}: {onRetry: () => void}) => (
  <View role="alert" testID="trash-load-error">
    <EmptyState
      icon="trash-can-outline"
      title={trashCopy.loadFailedTitle}
      text={trashCopy.loadFailedText}
      action={<TrashRetryButton onPress={onRetry} />}
    />
  </View>
)

/** The banner above the items if some kinds of records could not be loaded. */
const TrashPartialError = ({onRetry}: {onRetry: () => void}) => (
  <View testID="trash-partial-error" style={styles.banner}>
    <ErrorBanner text={trashCopy.partialError} action={<TrashRetryButton onPress={onRetry} />} />
  </View>
)

const TrashEmptyState = () => (
  <View testID="trash-empty">
    <EmptyState icon="trash-can-outline" title={trashCopy.emptyTitle} text={trashCopy.emptyText} />
  </View>
)

const TrashRetryButton = ({onPress}: {onPress: () => void}) => (
  <RetryButton
    label={trashCopy.retry}
    accessibilityLabel={trashCopy.retryA11y}
    testID="trash-retry"
    onPress={onPress}
  />
)

/** State and actions of the sheet that restores an item. */
function useRestoreSheet(trash: ReturnType<typeof createTrashStore>, {restoringKey}: TrashState) {
  const refreshAll = useDataSelector(data => data.refreshAll)
  const [item, setItem] = useState<TrashItem | null>(null)
  const [visible, setVisible] = useState(false)
  const [error, setError] = useState<string | null>(null)

  async function restore(restored: TrashItem) {
    setError(null)
    try {
      await trash.restore(restored)
    } catch (reason) {
      setError(getUserFacingMessage(reason, trashCopy.restoreFailed))
      return
    }
    setVisible(false)
    announce(trashCopy.restored(getTrashItemTitle(restored)))
    // The store reports errors itself.
    void refreshAll()
  }
  return {
    item,
    visible,
    error,
    restoring: restoringKey !== null,
    open: (next: TrashItem) => {
      setError(null)
      setItem(next)
      setVisible(true)
    },
    onClose: () => setVisible(false),
    onRestore: () => {
      if (item && visible && restoringKey === null) void restore(item)
    },
  }
}

const styles = StyleSheet.create({list: {flex: 1}, banner: {marginBottom: 12}})
