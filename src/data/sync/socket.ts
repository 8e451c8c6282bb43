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

const ACKNOWLEDGEMENT_MS = 12_000
const RETRY_MS = 10_000
/** A list that always fails must not have the whole account loaded every few seconds. */
const LONGEST_RETRY_MS = 5 * 60_000

/** Snapshots within this time share one read of all members and note sharing. */
const SHARING_READ_INTERVAL_MS = 10_000

/** Holds no records: it only reports a change of something that isn't a record itself, such as a series. */
const isEmptySnapshot = (snapshot: AppSnapshot) =>
  Object.keys(snapshot).every(
    field => field === 'cursor' || (field === 'changes' && !snapshot.changes?.length),
  )

/** Reads at once, and once more at the end of the interval if it was called again meanwhile. */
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

interface RealtimeNeeds {
  snapshots: SnapshotApplier
  refresh: Refresh
  runs: TaskRunOperations
  flush: OutboxFlush
}

export function createRealtime(
  core: StoreCore,
  {snapshots, refresh, runs, flush}: RealtimeNeeds,
): Realtime {
  /** Outlives every socket. */
  const subscribers = new Map<string, Set<RealtimeHandler>>()
  let socket: RealtimeClient | null = null
  let close = () => {}

  const getUrl = () => getRealtimeSocketUrl(core.session().apiUrl, [REALTIME_URL])
  const isReady = () => {
    const {isAuthenticated, accessToken, fingerprint} = core.session()
    return isAuthenticated && Boolean(accessToken) && Boolean(fingerprint) && core.get().isHydrated
  }
  /** The position in the stream of changes, where one is known. */
  const fromCursor = () => {
    const {cursor} = core.get()
    return cursor ? {cursor} : {}
  }

  async function getAuth(): Promise<RealtimeAuth> {
    let token: string | null = null
    try {
      token = await core.session().getRealtimeAccessToken()
    } catch {
      // The token at hand may still do; if not, the service refuses the connection.
    }
    const {accessToken, fingerprint} = core.session()
    return getRealtimeAuth(token ?? accessToken, fingerprint)
  }

  function open() {
    const url = getUrl()
    const {hasAiConsent} = core.session()
    updateRealtimeDiagnostic('sync', {status: 'connecting', url, lastEvent: null, error: null})
    const own = core.deps.openSocket(url, getAuth)
    socket = own
    for (const [event, handlers] of subscribers) {
      for (const handler of handlers) own.on(event, handler)
    }

    const isCurrent = core.createFreshnessCheck()
    const guarded = (handler: (payload: unknown) => void) => (payload: unknown) => {
      if (socket === own && isCurrent()) handler(payload)
    }
    const onData = (event: string, handler: (payload: Record<string, unknown>) => void) =>
      own.on(
        event,
        guarded(payload => {
          recordRealtimeDiagnosticEvent('sync', event)
          handler(isRecord(payload) ? payload : {})
        }),
      )

    const readSharing = throttleRead(core, SHARING_READ_INTERVAL_MS, async () => {
      if (socket === own && isCurrent())
        await Promise.all([refresh.refreshWorkspaceMembers(), refresh.refreshNoteSharing()])
    })
    let isFirstSnapshot = true

    // The client tries again by itself after a lost line, but not when the service has refused it.
    let stopRetry = () => {}
    const retryLater = () => {
      stopRetry()
      stopRetry = core.scheduleTimeout(RETRY_MS, () => {
        if (socket === own && !own.connected) own.connect()
      })
    }

    own.on(
      'connect',
      guarded(() => {
        updateRealtimeDiagnostic('sync', {status: 'connected', url})
        recordRealtimeDiagnosticEvent('sync', 'connect')
        snapshots.markConnection()
        isFirstSnapshot = true
        own.emit('app:join', fromCursor())
        if (hasAiConsent) own.emit('ai:subscribe', {})
        void runs.refreshActiveTaskRuns()
        void flush.flushOutbox()
      }),
    )
    own.on(
      'connect_error',
      guarded(reason => {
        const error = reason instanceof Error ? reason.message : String(reason)
        updateRealtimeDiagnostic('sync', {status: 'error', url, lastEvent: 'connect_error', error})
        refresh.requestFallbackRefresh()
        // A session that was ended from another device ends here with its next request.
        if (!own.active) core.request('/users/me').catch(() => undefined)
        retryLater()
      }),
    )
    own.on(
      'disconnect',
      guarded(() => {
        updateRealtimeDiagnostic('sync', {status: 'disconnected', url, lastEvent: 'disconnect'})
        retryLater()
      }),
    )
    onData('app:snapshot', payload => {
      const snapshot = payload as AppSnapshot
      refresh.markSnapshotReceived()
      snapshots.applyAppSnapshot(snapshot)
      const followUps = [refresh.refreshRecurringOccurrences()]
      // All notes are read for their sharing, which a changed series says nothing about.
      if (isFirstSnapshot || !isEmptySnapshot(snapshot)) followUps.push(readSharing())
      isFirstSnapshot = false
      void Promise.allSettled(followUps).then(
        guarded(() => core.updateWithoutPersisting({isLoading: false})) as () => void,
      )
      if (Array.isArray(snapshot.changes)) {
        snapshots.applySyncChanges({changes: snapshot.changes, cursor: snapshot.cursor})
      }
      void flush.flushOutbox()
    })
    onData('workspace:snapshot', snapshot => {
      snapshots.applyWorkspaceSnapshot(snapshot)
      if (Array.isArray(snapshot.changes)) snapshots.applySyncChanges(snapshot)
    })
    onData('sync:event', snapshots.applySyncEvent)
    onData('workspace:event', snapshots.applySyncEvent)
    subscribeTaskRunUpdates(own, run => {
      if (socket !== own || !isCurrent()) return
      recordRealtimeDiagnosticEvent('sync', TASK_RUN_UPDATED_EVENT)
      runs.upsertTaskRun(run, {requireNewerSequence: true})
    })
    onData('sync:changes', snapshots.applySyncChanges)

    const stopListening = core.deps.appState.subscribe(state => {
      if (socket !== own || !isCurrent()) return
      if (state !== 'active') {
        own.disconnect()
        stopRetry()
        return
      }
      if (!own.connected) own.connect()
      // What is sent before the connection stands is delivered once it does.
      if (core.get().cursor) own.emit('sync:getChanges', fromCursor())
      if (hasAiConsent) own.emit('ai:subscribe', {})
      void flush.flushOutbox()
    })
    close = () => {
      close = () => {}
      stopListening()
      stopRetry()
      own.removeAllListeners()
      own.disconnect()
      if (socket === own) socket = null
    }
  }

  core.watch(
    () => {
      const {hasAiConsent, apiFetch} = core.session()
      return [isReady(), getUrl(), hasAiConsent, apiFetch, core.generation()]
    },
    () => {
      refresh.expectSnapshot()
      if (isReady()) open()
      else
        updateRealtimeDiagnostic('sync', {status: 'idle', url: null, lastEvent: null, error: null})
      return () => close()
    },
  )
  // A new connection brings everything; one that stands says nothing of what could not be loaded beside it.
  core.watch(
    () => [core.get().error === null],
    () => {
      if (core.get().error === null) return undefined
      let isOver = false
      let cancel = () => {}
      const retry = async (lastDelay: number) => {
        if (!socket?.connected) return retryAfter(RETRY_MS)
        await refresh.retryFailedLoad()
        if (!isOver) retryAfter(Math.min(2 * lastDelay, LONGEST_RETRY_MS))
      }
      const retryAfter = (delay: number) => {
        cancel = core.scheduleTimeout(delay, () => void retry(delay))
      }
      retryAfter(RETRY_MS)
      return () => {
        isOver = true
        cancel()
      }
    },
  )
  core.onReset(() => close())

  return {
    subscribeRealtime(event, handler) {
      const handlers = subscribers.get(event) ?? new Set()
      subscribers.set(event, handlers.add(handler))
      const own = socket
      own?.on(event, handler)
      if (event === 'connect' && own?.connected) {
        void Promise.resolve().then(() => {
          if (subscribers.get(event)?.has(handler)) handler()
        })
      }
      return () => {
        handlers.delete(handler)
        if (handlers.size === 0 && subscribers.get(event) === handlers) subscribers.delete(event)
        own?.off(event, handler)
        if (socket !== own) socket?.off(event, handler)
      }
    },

    joinWorkspace(workspaceId) {
      if (workspaceId) socket?.emit('workspace:join', {workspaceId, ...fromCursor()})
    },

    requestAiSnapshot() {
      if (core.session().hasAiConsent) socket?.emit('ai:subscribe', {})
    },

    emitAiAck(event, payload) {
      const own = socket
      if (!own?.connected) return Promise.reject(new UserFacingError(dataCopy.socket.noConnection))
      return new Promise((resolve, reject) => {
        const stopWaiting = () => {
          cancelTimer()
          own.off('disconnect', onDisconnect)
        }
        const fail = (message: string) => {
          stopWaiting()
          reject(new UserFacingError(message))
        }
        const onDisconnect = () => fail(dataCopy.socket.disconnected)
        const cancelTimer = core.scheduleTimeout(ACKNOWLEDGEMENT_MS, () =>
          fail(dataCopy.socket.ackTimeout),
        )
        own.on('disconnect', onDisconnect)
        own.emit(event, payload, (acknowledgement: unknown) => {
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
