import {isRecord, UserFacingError} from '@/auth/api/errors'
import {REALTIME_URL} from '@/auth/api/settings'
import {getRealtimeAuth} from '@/auth/session/record'
import {subscribeTaskRunUpdates, TASK_RUN_UPDATED_EVENT} from '../ai/taskRunsApi'
import {dataCopy} from '../copy'
import {objectOrEmpty, firstReason} from '../replyFields'
import type {StoreCore} from '../store/core'
import type {
  AppSnapshot,
  OutboxFlush,
  Refresh,
  SnapshotApplier,
  TaskRunOperations,
  Realtime,
} from '../store/moduleInterfaces'
import type {RealtimeAcknowledgement} from '../types'
import type {RealtimeAuth, RealtimeClient, RealtimeHandler} from '../store/realtimeClient'
import {recordRealtimeDiagnosticEvent, updateRealtimeDiagnostic} from './realtimeDiagnostics'
import {getRealtimeSocketUrl} from './socketUrl'

const ACKNOWLEDGEMENT_TIMEOUT_MS = 12_000
const RETRY_MS = 10_000
/** Limits the retries when a list always fails, because each retry loads the whole account. */
const MAX_RETRY_MS = 5 * 60_000

/** Snapshots within this interval share one fetch of workspace members and note collaborators. */
const SHARING_READ_INTERVAL_MS = 10_000

/**
 * True for a snapshot without records. It only reports that something else, such as a series, has changed.
 */
const isEmptySnapshot = (snapshot: AppSnapshot) =>
  Object.keys(snapshot).every(
    field => field === 'cursor' || (field === 'changes' && !snapshot.changes?.length),
  )

/** Throttles `read`: calls it at once, and again at the end of the interval if it was requested meanwhile. */
function throttleRead(core: StoreCore, intervalMs: number, read: () => Promise<unknown>) {
  let isThrottled = false
  let isRequested = false
  return async function request(): Promise<void> {
    isRequested = isThrottled
    if (isThrottled) return
    isThrottled = true
    core.scheduleTimeout(intervalMs, () => {
      isThrottled = false
      if (isRequested) void request()
    })
    await read()
  }
}

interface RealtimeDependencies {
  snapshots: SnapshotApplier
  refresh: Refresh
  runs: TaskRunOperations
  flush: OutboxFlush
}

export function createRealtime(
  core: StoreCore,
  {snapshots, refresh, runs, flush}: RealtimeDependencies,
): Realtime {
  /** Handlers by event. They are registered again on every new socket. */
  const subscribers = new Map<string, Set<RealtimeHandler>>()
  let socket: RealtimeClient | null = null

  const getUrl = () => getRealtimeSocketUrl(core.session().apiUrl, [REALTIME_URL])
  const isReady = () => {
    const {isAuthenticated, accessToken, fingerprint} = core.session()
    return isAuthenticated && Boolean(accessToken) && Boolean(fingerprint) && core.get().isHydrated
  }
  /** Returns the sync cursor, if there is one. */
  const getCursor = () => {
    const {cursor} = core.get()
    return cursor ? {cursor} : {}
  }

  const requestAiSnapshot = () => {
    if (core.session().hasAiConsent) socket?.emit('ai:subscribe', {})
  }

  async function getAuth(): Promise<RealtimeAuth> {
    let token: string | null = null
    try {
      token = await core.session().getRealtimeAccessToken()
    } catch {
      // The current token may still be valid. If not, the service rejects the connection.
    }
    const {accessToken, fingerprint} = core.session()
    return getRealtimeAuth(token ?? accessToken, fingerprint)
  }

  /** Opens a connection. Returns a function that closes it. */
  function open() {
    const url = getUrl()
    updateRealtimeDiagnostic('sync', {status: 'connecting', url, lastEvent: null, error: null})
    const currentSocket = core.deps.openSocket(url, getAuth)
    socket = currentSocket
    for (const [event, handlers] of subscribers) {
      for (const handler of handlers) currentSocket.on(event, handler)
    }

    const isFresh = core.createFreshnessCheck()
    const isCurrent = () => socket === currentSocket && isFresh()
    const ifCurrent = (handler: (payload: unknown) => void) => (payload: unknown) => {
      if (isCurrent()) handler(payload)
    }
    const onData = (event: string, handler: (payload: Record<string, unknown>) => void) =>
      currentSocket.on(
        event,
        ifCurrent(payload => {
          recordRealtimeDiagnosticEvent('sync', event)
          handler(isRecord(payload) ? payload : {})
        }),
      )

    const fetchSharing = throttleRead(core, SHARING_READ_INTERVAL_MS, async () => {
      if (isCurrent())
        await Promise.all([refresh.refreshWorkspaceMembers(), refresh.refreshNoteSharing()])
    })
    let isFirstSnapshot = true

    // Socket.IO reconnects after a lost connection, but not after the service has rejected it.
    let stopRetry = () => {}
    const retryLater = () => {
      stopRetry()
      stopRetry = core.scheduleTimeout(RETRY_MS, () => {
        if (!currentSocket.connected) currentSocket.connect()
      })
    }

    currentSocket.on(
      'connect',
      ifCurrent(() => {
        updateRealtimeDiagnostic('sync', {status: 'connected', url})
        recordRealtimeDiagnosticEvent('sync', 'connect')
        snapshots.markConnection()
        isFirstSnapshot = true
        currentSocket.emit('app:join', getCursor())
        requestAiSnapshot()
        void runs.refreshActiveTaskRuns()
        void flush.flushOutbox()
      }),
    )
    currentSocket.on(
      'connect_error',
      ifCurrent(reason => {
        const error = reason instanceof Error ? reason.message : String(reason)
        updateRealtimeDiagnostic('sync', {status: 'error', url, lastEvent: 'connect_error', error})
        refresh.requestFallbackRefresh()
        // Any request detects a session that was ended on another device.
        if (!currentSocket.active) core.request('/users/me').catch(() => undefined)
        retryLater()
      }),
    )
    currentSocket.on(
      'disconnect',
      ifCurrent(() => {
        updateRealtimeDiagnostic('sync', {status: 'disconnected', url, lastEvent: 'disconnect'})
        retryLater()
      }),
    )
    onData('app:snapshot', payload => {
      const snapshot = payload as AppSnapshot
      refresh.markSnapshotReceived()
      snapshots.applyAppSnapshot(snapshot)
      const followUps = [refresh.refreshRecurringOccurrences()]
      // Fetching the collaborators loads all notes, which a changed series doesn't require.
      if (isFirstSnapshot || !isEmptySnapshot(snapshot)) followUps.push(fetchSharing())
      if (isFirstSnapshot && !('todayPlan' in snapshot)) followUps.push(refresh.refreshTodayPlan())
      isFirstSnapshot = false
      void Promise.allSettled(followUps).then(
        ifCurrent(() => core.updateWithoutPersisting({isLoading: false})),
      )
      snapshots.applySyncChanges(snapshot)
      void flush.flushOutbox()
    })
    onData('workspace:snapshot', snapshot => {
      snapshots.applyWorkspaceSnapshot(snapshot)
      snapshots.applySyncChanges(snapshot)
    })
    onData('sync:event', snapshots.applySyncEvent)
    onData('workspace:event', snapshots.applySyncEvent)
    subscribeTaskRunUpdates(currentSocket, run => {
      if (!isCurrent()) return
      recordRealtimeDiagnosticEvent('sync', TASK_RUN_UPDATED_EVENT)
      runs.upsertTaskRun(run, {requireNewerSequence: true})
    })
    onData('sync:changes', snapshots.applySyncChanges)

    const stopListening = core.deps.appState.subscribe(state => {
      if (!isCurrent()) return
      if (state !== 'active') {
        currentSocket.disconnect()
        stopRetry()
        return
      }
      if (!currentSocket.connected) currentSocket.connect()
      // Socket.IO delivers messages sent before the connection is open.
      if (core.get().cursor) currentSocket.emit('sync:getChanges', getCursor())
      requestAiSnapshot()
      void flush.flushOutbox()
    })
    return () => {
      stopListening()
      stopRetry()
      currentSocket.removeAllListeners()
      currentSocket.disconnect()
      socket = null
    }
  }

  core.watch(
    () => {
      const {hasAiConsent, apiFetch} = core.session()
      return [isReady(), getUrl(), hasAiConsent, apiFetch, core.generation()]
    },
    () => {
      refresh.expectSnapshot()
      if (isReady()) return open()
      updateRealtimeDiagnostic('sync', {status: 'idle', url: null, lastEvent: null, error: null})
      return undefined
    },
  )
  // Retries a failed load, over HTTP alone if necessary: some networks never allow a realtime connection.
  core.watch(
    () => [core.get().error === null],
    () => {
      if (core.get().error === null) return undefined
      let isStopped = false
      let cancel = () => {}
      const retry = async (lastDelay: number, wasReachable: boolean) => {
        const isReachable = socket?.connected || (isReady() && (await core.isReachable()))
        // Back online, the realtime connection gets one interval to open, because it loads everything anyway.
        const canLoad = socket?.connected || (isReachable && wasReachable)
        if (canLoad && !isStopped) await refresh.retryFailedLoad()
        if (!isStopped)
          retryAfter(canLoad ? Math.min(2 * lastDelay, MAX_RETRY_MS) : RETRY_MS, isReachable)
      }
      const retryAfter = (delay: number, isReachable: boolean) => {
        cancel = core.scheduleTimeout(delay, () => void retry(delay, isReachable))
      }
      retryAfter(RETRY_MS, false)
      return () => {
        isStopped = true
        cancel()
      }
    },
  )

  return {
    subscribeRealtime(event, handler) {
      const handlers = subscribers.get(event) ?? new Set()
      subscribers.set(event, handlers.add(handler))
      socket?.on(event, handler)
      if (event === 'connect' && socket?.connected) {
        void Promise.resolve().then(() => {
          if (handlers.has(handler)) handler()
        })
      }
      return () => {
        handlers.delete(handler)
        socket?.off(event, handler)
      }
    },

    joinWorkspace(workspaceId) {
      if (workspaceId) socket?.emit('workspace:join', {workspaceId, ...getCursor()})
    },

    requestAiSnapshot,

    emitAiAck(event, payload) {
      const currentSocket = socket
      if (!currentSocket?.connected)
        return Promise.reject(new UserFacingError(dataCopy.socket.noConnection))
      return new Promise((resolve, reject) => {
        const stopWaiting = () => {
          cancelTimer()
          currentSocket.off('disconnect', onDisconnect)
        }
        const fail = (message: string) => {
          stopWaiting()
          reject(new UserFacingError(message))
        }
        const onDisconnect = () => fail(dataCopy.socket.disconnected)
        const cancelTimer = core.scheduleTimeout(ACKNOWLEDGEMENT_TIMEOUT_MS, () =>
          fail(dataCopy.socket.ackTimeout),
        )
        currentSocket.on('disconnect', onDisconnect)
        currentSocket.emit(event, payload, (acknowledgement: unknown) => {
          if (isRecord(acknowledgement) && acknowledgement.ok === true) {
            stopWaiting()
            resolve(acknowledgement as RealtimeAcknowledgement)
            return
          }
          const {message, code} = objectOrEmpty(acknowledgement)
          fail(firstReason(message, code) ?? dataCopy.socket.rejected)
        })
      })
    },
  }
}
