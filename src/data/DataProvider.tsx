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
  /** What the user's screens show until the account has been read. */
  takeStartupCache: (userId: string | null) => StoreDependencies['startupCache']
  children: ReactNode
}

/** The store, and how it holds the account while this tab of the browser is used. */
function openStore(dependencies: StoreDependencies) {
  let ask = () => {}
  const store = createDataStore({...dependencies, requestTabOwnership: () => ask()})
  return {
    store,
    hold: () => {
      const held = createActiveTabLock(`tandeo.store:${store.core.userId}`, {
        onAcquire: store.start,
        onRelease: store.persistAndStop,
        onStolen: store.stopWithoutPersisting,
      })
      ask = held.ask
      return held.end
    },
  }
}

/** One account's data for everything below. Mount it with the user's id as its key. */
export function DataProvider({children, buildStartupCache, takeStartupCache}: DataProviderProps) {
  const auth = useAuth()
  const {user} = auth
  const session = pickStoreSession({...auth, ...useAiConsent()})
  const [{store, hold}] = useState(() =>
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
  // Before the effects of the screens below, which may already ask for something.
  useLayoutEffect(() => store.core.setSession(session))
  useEffect(hold, [hold])

  return (
    <DataContext value={store}>
      {children}
      <ConflictHost store={store} />
      <UndoHost store={store} />
    </DataContext>
  )
}

const useStore = <Selected,>(store: DataStore, select: (state: StoreState) => Selected) => {
  const read = () => select(store.core.get())
  return useSyncExternalStore(store.core.subscribe, read, read)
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
