import {type ReactNode, useEffect, useLayoutEffect, useState, useSyncExternalStore} from 'react'
import {useAuth} from '@/auth/AuthProvider'
import {useAiConsent} from '@/auth/consent/context'
import {showAlert} from '@/platform/alerts'
import {analytics} from '@/platform/analytics/analytics'
import {appState} from '@/platform/appState'
import {systemClock} from '@/platform/clock'
import {deviceCrypto} from '@/platform/crypto'
import {keepWhileUsed} from '@/platform/keepWhileUsed'
import {whenIdle} from '@/platform/idle'
import {keyValueStore} from '@/platform/keyValue'
import {whenNeeded} from '@/ui/whenNeeded'
import {DataContext, findRecord} from './context'
import {UndoDeleteToast} from './ops/UndoDeleteToast'
import type {StoreState} from './store/core'
import {type StoreDependencies, takeSessionFacts} from './store/dependencies'
import {createDataStore, type DataStore} from './store/createDataStore'
import {openSocket} from './sync/openSocket'

const SyncConflictSheet = whenNeeded(() => import('./ops/SyncConflictSheet'), 'SyncConflictSheet', {
  conflict: null,
})

interface DataProviderProps extends Pick<StoreDependencies, 'describeOpening'> {
  /** What the user's screens show until the account has been read. */
  takeOpening: (userId: string | null) => StoreDependencies['opening']
  children: ReactNode
}

/** The store, and how it holds the account while this tab of the browser is used. */
function openStore(dependencies: StoreDependencies) {
  let ask = () => {}
  const store = createDataStore({...dependencies, askForAccount: () => ask()})
  return {
    store,
    hold: () => {
      const held = keepWhileUsed(`tandeo.store:${store.core.userId}`, {
        take: store.start,
        letGo: store.rest,
        lose: store.lose,
      })
      ask = held.ask
      return held.end
    },
  }
}

/** One account's data for everything below. Mount it with the user's id as its key. */
export function DataProvider({children, describeOpening, takeOpening}: DataProviderProps) {
  const auth = useAuth()
  const {user} = auth
  const session = takeSessionFacts({...auth, ...useAiConsent()})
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
      describeOpening,
      opening: takeOpening(user?.id ?? null),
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
