import {type ReactNode, useEffect, useLayoutEffect, useState, useSyncExternalStore} from 'react'
import {useAuth} from '@/auth/AuthProvider'
import {useAiConsent} from '@/auth/consent/context'
import {showAlert} from '@/platform/alerts'
import {analytics} from '@/platform/analytics/analytics'
import {appState} from '@/platform/appState'
import {systemClock} from '@/platform/clock'
import {deviceCrypto} from '@/platform/crypto'
import {createActiveTabLock} from '@/platform/activeTabLock'
import {whenIdle} from '@/platform/idle'
import {keyValueStore} from '@/platform/keyValue'
import {lazyComponent} from '@/ui/lazyComponent'
import {DataContext, findRecord} from './context'
import {UndoDeleteToast} from './sheets/UndoDeleteToast'
import type {StoreState} from './store/core'
import {type StoreDependencies, pickStoreSession} from './store/dependencies'
import {createDataStore, type DataStore} from './createDataStore'
import {openSocket} from './sync/openSocket'

const SyncConflictSheet = lazyComponent(
  () => import('./sheets/SyncConflictSheet'),
  'SyncConflictSheet',
  {
    conflict: null,
  },
)

interface DataProviderProps extends Pick<StoreDependencies, 'buildStartupCache'> {
  /** Returns the user's startup cache, shown until the account is loaded. */
  takeStartupCache: (userId: string | null) => StoreDependencies['startupCache']
  children: ReactNode
}

/** Creates the store. It only runs while this browser tab is the active one. */
function openStore(dependencies: StoreDependencies) {
  let requestOwnership = () => {}
  const store = createDataStore({...dependencies, requestTabOwnership: () => requestOwnership()})
  return {
    store,
    acquireTab: () => {
      const tabLock = createActiveTabLock(`tandeo.store:${store.core.userId}`, {
        onAcquire: store.start,
        onRelease: store.persistAndStop,
        onStolen: store.stopWithoutPersisting,
      })
      requestOwnership = tabLock.ask
      return tabLock.end
    },
  }
}

/** Provides one account's data. Use the user's ID as its `key`. */
export function DataProvider({children, buildStartupCache, takeStartupCache}: DataProviderProps) {
  const auth = useAuth()
  const {user} = auth
  const session = pickStoreSession({...auth, ...useAiConsent()})
  const [{store, acquireTab}] = useState(() =>
    openStore({
      userId: user?.id ?? null,
      session,
      clock: systemClock,
      crypto: deviceCrypto,
      random: Math.random,
      storage: keyValueStore,
      openSocket,
      appState,
      showAlert,
      capture: (event, properties) => analytics.capture(event, properties),
      buildStartupCache,
      startupCache: takeStartupCache(user?.id ?? null),
      whenIdle,
    }),
  )
  // A layout effect, because effects of the screens below may already send requests.
  useLayoutEffect(() => store.core.setSession(session))
  useEffect(acquireTab, [acquireTab])

  return (
    <DataContext value={store}>
      {children}
      <ConflictHost store={store} />
      <UndoHost store={store} />
    </DataContext>
  )
}

const useStore = <Selected,>(store: DataStore, select: (state: StoreState) => Selected) => {
  const getSnapshot = () => select(store.core.get())
  return useSyncExternalStore(store.core.subscribe, getSnapshot, getSnapshot)
}

function ConflictHost({store}: {store: DataStore}) {
  const conflict = useStore(store, state => state.conflict)
  const isResolving = useStore(store, state => state.isResolvingConflict)
  const local = useStore(store, state =>
    state.conflict ? findRecord(state, state.conflict.kind, state.conflict.entityId) : undefined,
  )
  const actions = store.modules.conflict
  return (
    <SyncConflictSheet
      conflict={conflict && local ? {...conflict, local} : null}
      isResolving={isResolving}
      onClose={actions.closeSyncConflict}
      onRetry={actions.retrySyncConflictLoad}
      onKeepLocal={() => void actions.keepLocalVersion()}
      onUseRemote={actions.takeRemoteVersion}
      onSaveLocalCopy={() => void actions.saveLocalCopy()}
    />
  )
}

function UndoHost({store}: {store: DataStore}) {
  const pendingDelete = useStore(store, state => state.pendingDelete)
  return pendingDelete ? (
    <UndoDeleteToast
      id={pendingDelete.token}
      message={pendingDelete.message}
      onUndo={store.modules.undo.undoPendingDelete}
    />
  ) : null
}
