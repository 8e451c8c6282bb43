import {ApiError, getUserFacingMessage} from '@/auth/api/errors'
import {toLocalDateInput, toLocalDateTimeSeconds} from '@/i18n/dates'
import {DAY_MS} from '@/i18n/units'
import {dataCopy} from '../copy'
import {applyNoteSharingMetadata} from '../model/noteProtection'
import {
  setPlanDate,
  extractTodayPlan,
  withOverviewEvents,
  withOverviewTasks,
} from '../store/overview'
import {removeRecord} from '../store/records'
import {isForbidden, isNotFoundError} from '../flush/send'
import {type CalendarWindow, getCalendarWindow} from '../recurrence/payloads'
import {getTaskOccurrencesRangePath} from '../recurrence/tasks'
import type {StoreCore} from '../store/core'
import type {OutboxFlush, Refresh, SnapshotApplier} from '../store/moduleInterfaces'
import type {Note, Task, Workspace} from '../types'
import {
  isGeneratedEventOccurrence,
  isGeneratedTaskOccurrence,
  replaceGenerated,
} from '../lists/listMerger'
import {fetchEventOccurrences, fetchEvents, fetchList} from '../lists/fetchLists'
import {createRecordFetcher} from './recordFetcher'
import {createListFetchTracker, mergeFetchedLists, isStaleFetch} from '../lists/listFetchTracker'

/**
 * Events are fetched when a day is this close to the edge of the fetched range: a visible month plus some
 * margin.
 */
const WINDOW_MARGIN_MS = 60 * DAY_MS
const FALLBACK_DELAY_MS = 3000
const OCCURRENCES_RETRY_MS = 15_000

/** Uses the service's message for a failed list; for other errors, such as no connection, the fallback. */
const getErrorMessage = (error: unknown, fallback: string) =>
  error instanceof ApiError ? getUserFacingMessage(error, fallback) : fallback

const valueOf = <Value>(reply: PromiseSettledResult<Value>) =>
  reply.status === 'fulfilled' ? reply.value : null

interface RefreshDependencies {
  flush: OutboxFlush
  snapshots: SnapshotApplier
}

export function createRefresh(core: StoreCore, {flush, snapshots}: RefreshDependencies): Refresh {
  let cancelRetry = () => {}
  let sharingRequests = 0
  let hasSnapshot = false
  let hasFallenBack = false
  let isSignedOutDataCleared = false

  const canFetch = () => core.isReady() && core.session().isAuthenticated
  const today = () => new Date(core.now())

  /** Returns a function that is false once the response must no longer be shown. */
  function createSignedInFreshnessCheck() {
    const isCurrent = core.createFreshnessCheck()
    return () => isCurrent() && core.session().isAuthenticated
  }

  /** The date range around a distant day that the user has opened. */
  let distantWindow: CalendarWindow | null = null
  let distantFetch = Promise.resolve(true)
  const eventWindows = () => [
    getCalendarWindow(core.now()),
    ...(distantWindow ? [distantWindow] : []),
  ]
  const fetchTracker = createListFetchTracker(core, snapshots)
  const beginListFetch = () => fetchTracker.begin(eventWindows())

  function clearSignedOutData() {
    isSignedOutDataCleared = true
    core.update({
      tasks: [],
      notes: [],
      events: [],
      workspaces: [],
      todayPlan: null,
      error: null,
      isLoading: false,
      // Without a cursor, the service sends everything again after the next sign-in.
      cursor: null,
    })
  }

  function showLoadError(isCurrent: () => boolean, error: unknown, fallback: string) {
    if (isCurrent()) core.updateWithoutPersisting({error: getErrorMessage(error, fallback)})
  }

  async function loadAll({keepsError = false} = {}) {
    if (!core.session().isAuthenticated) return clearSignedOutData()
    const isCurrent = createSignedInFreshnessCheck()
    try {
      await flush.whenFlushed()
      await flush.flushOutbox()
      if (!isCurrent()) return
      sharingRequests += 1
      if (!keepsError) core.updateWithoutPersisting({error: null})
      await fetchAllLists(isCurrent)
    } catch (error) {
      showLoadError(isCurrent, error, dataCopy.errors.loadFailed)
    }
    if (isCurrent()) core.updateWithoutPersisting({isLoading: false})
  }

  async function fetchPlan(day: Date) {
    const path = `/ai-plan?date=${toLocalDateInput(day)}`
    const reply = await core.request(path).catch((error: unknown) => {
      // The service may respond 404 when there is no plan for the day.
      if (isNotFoundError(error)) return null
      throw error
    })
    return setPlanDate(extractTodayPlan(reply), day)
  }

  const fetchOverview = (day: Date) =>
    core.request(
      `/workspaces/overview/today?date=${encodeURIComponent(toLocalDateTimeSeconds(day))}`,
    )

  async function fetchAllLists(isCurrent: () => boolean): Promise<void> {
    const listFetch = beginListFetch()
    const day = today()
    const replies = await Promise.allSettled([
      fetchList<Task>(core, '/tasks'),
      fetchList<Task>(core, getTaskOccurrencesRangePath(listFetch.startedAt)),
      fetchList<Note>(core, '/notes'),
      fetchEvents(core, listFetch.windows),
      fetchEventOccurrences(core, listFetch.windows),
      fetchList<Workspace>(core, '/workspaces'),
      fetchOverview(day),
      fetchPlan(day),
    ] as const)
    if (!isCurrent()) return
    const [tasks, taskOccurrences, notes, events, eventOccurrences, workspaces, overview, plan] =
      replies
    const allTasks =
      tasks.status === 'fulfilled' ? withOverviewTasks(tasks.value, valueOf(overview)) : null
    const allEvents =
      events.status === 'fulfilled' ? withOverviewEvents(events.value, valueOf(overview)) : null
    const isStale = isStaleFetch(listFetch, core.get(), {
      tasks: allTasks,
      notes: valueOf(notes),
      events: allEvents,
      workspaces: valueOf(workspaces),
    })
    if (isStale) return fetchAllLists(isCurrent)
    const failed = [tasks, taskOccurrences, notes, events, workspaces, overview].find(
      reply => reply.status === 'rejected',
    )
    core.update(state => {
      const lists = mergeFetchedLists(listFetch, state, {
        tasks: allTasks,
        taskOccurrences: valueOf(taskOccurrences),
        notes: valueOf(notes),
        events: allEvents,
        eventOccurrences: valueOf(eventOccurrences),
        workspaces: valueOf(workspaces),
      })
      return {
        ...lists,
        // Without an event list, the overview's events are shown. The list of an earlier fetch may still replace them.
        ...(!allEvents &&
          state.events.length === 0 && {
            events: listFetch.merger.events(
              state,
              withOverviewEvents([], valueOf(overview)),
              valueOf(eventOccurrences),
            ),
          }),
        ...(plan.status === 'fulfilled' &&
          listFetch.claimIfNewest('plan') && {
            todayPlan: plan.value,
          }),
        error: failed ? getErrorMessage(failed.reason, dataCopy.errors.partialLoad) : null,
      }
    })
    if (notes.status === 'fulfilled') void removeInaccessibleNotes(notes.value, isCurrent)
  }

  /**
   * The service's list may omit notes that others share with the user, so the store keeps them. Removes those
   * whose access was revoked while this device was offline.
   */
  async function removeInaccessibleNotes(listed: readonly Note[], isCurrent: () => boolean) {
    const ids = new Set(listed.map(({id}) => id))
    const isQueued = (noteId: string) =>
      core.get().outbox.some(({kind, localId}) => kind === 'note' && localId === noteId)
    const position = core.writeTracker.getPosition()
    const removeIfRevoked = async (id: string) => {
      const path = `/note-sharing/access/${encodeURIComponent(id)}`
      const isRevoked = await core.request(path, {preserveSessionOnUnauthorized: true}).then(
        () => false,
        (error: unknown) => isNotFoundError(error) || isForbidden(error),
      )
      const isUnchanged = core.writeTracker.getPosition() === position && !isQueued(id)
      if (isRevoked && isUnchanged && isCurrent())
        core.update(state => removeRecord(state, 'note', id))
    }
    const omitted = core.get().notes.filter(({id}) => !ids.has(id) && !isQueued(id))
    await Promise.all(omitted.map(({id}) => removeIfRevoked(id)))
  }

  async function fetchAllEvents(isCurrent: () => boolean): Promise<void> {
    const listFetch = beginListFetch()
    const [events, eventOccurrences] = await Promise.all([
      fetchEvents(core, listFetch.windows),
      fetchEventOccurrences(core, listFetch.windows),
    ])
    if (!isCurrent()) return
    if (isStaleFetch(listFetch, core.get(), {events})) return fetchAllEvents(isCurrent)
    core.update(state => mergeFetchedLists(listFetch, state, {events, eventOccurrences}))
  }

  async function fetchAllTasks(isCurrent: () => boolean): Promise<void> {
    const listFetch = beginListFetch()
    const [listed, taskOccurrences, overview] = await Promise.all([
      fetchList<Task>(core, '/tasks'),
      fetchList<Task>(core, getTaskOccurrencesRangePath(core.now())),
      fetchOverview(today()).catch(() => null),
    ])
    if (!isCurrent()) return
    const tasks = withOverviewTasks(listed, overview)
    if (isStaleFetch(listFetch, core.get(), {tasks})) return fetchAllTasks(isCurrent)
    core.update(state => mergeFetchedLists(listFetch, state, {tasks, taskOccurrences}))
  }

  async function loadEvents() {
    if (!core.session().isAuthenticated) return clearSignedOutData()
    const isCurrent = createSignedInFreshnessCheck()
    try {
      await fetchAllEvents(isCurrent)
    } catch (error) {
      showLoadError(isCurrent, error, dataCopy.errors.eventsLoadFailed)
    }
  }

  async function refreshTasks() {
    if (!core.isReady()) return
    if (!core.session().isAuthenticated) return clearSignedOutData()
    const isCurrent = createSignedInFreshnessCheck()
    const hadError = core.get().error !== null
    core.updateWithoutPersisting({error: null})
    try {
      await fetchAllTasks(isCurrent)
      // Other lists may have failed, and are no longer retried without the error. They aren't awaited, because saving a
      // recurring task waits for this refresh.
      if (hadError && isCurrent()) void loadAll()
    } catch (error) {
      showLoadError(isCurrent, error, dataCopy.errors.tasksLoadFailed)
    }
    if (isCurrent()) core.updateWithoutPersisting({isLoading: false})
  }

  /** Delays calls until the store is ready. All delayed calls share one run. */
  function deferUntilReady(run: () => Promise<void>): () => Promise<void> {
    let delayedRun: Promise<void> | null = null
    async function runOnceReady() {
      await core.until(core.isReady)
      // Calls made after the run has started need another one, since it may have read older data.
      delayedRun = null
      return run()
    }
    return () => (core.isReady() ? run() : (delayedRun ??= runOnceReady()))
  }

  core.onReset(() => {
    cancelRetry()
    distantWindow = null
    hasSnapshot = false
    hasFallenBack = false
  })

  const refresh: Refresh = {
    refreshAll: deferUntilReady(loadAll),
    retryFailedLoad: () => loadAll({keepsError: true}),
    refreshAfterEdit: () =>
      void core.isReachable().then(isReachable => (isReachable ? refresh.refreshAll() : undefined)),
    refreshEvents: deferUntilReady(loadEvents),
    refreshTasks,
    beginListFetch,
    ...createRecordFetcher(core, {createSignedInFreshnessCheck, snapshots}),

    async loadEventsAround(day) {
      if (!canFetch()) return true
      const isCovered = ({from, to}: CalendarWindow) =>
        day.getTime() - from.getTime() >= WINDOW_MARGIN_MS &&
        to.getTime() - day.getTime() >= WINDOW_MARGIN_MS
      if (isCovered(getCalendarWindow(core.now()))) return true
      // The range may still be loading.
      if (distantWindow && isCovered(distantWindow)) return distantFetch
      const isCurrent = createSignedInFreshnessCheck()
      const requestedWindow = getCalendarWindow(day)
      distantWindow = requestedWindow
      distantFetch = fetchAllEvents(isCurrent).then(
        () => true,
        () => {
          // Allows another attempt when the user returns to these days.
          if (distantWindow === requestedWindow) distantWindow = null
          return false
        },
      )
      return distantFetch
    },

    async refreshRecurringOccurrences() {
      if (!canFetch()) return
      const isCurrent = createSignedInFreshnessCheck()
      cancelRetry()
      const {windows, merger, claimIfNewest} = beginListFetch()
      const [tasks, events] = await Promise.allSettled([
        fetchList<Task>(core, getTaskOccurrencesRangePath(core.now())),
        fetchEventOccurrences(core, windows),
      ])
      if (!isCurrent()) return
      if (tasks.status === 'rejected' || events.status === 'rejected') {
        // The service announces a changed series only once, so a failed fetch is retried.
        cancelRetry = core.scheduleTimeout(
          OCCURRENCES_RETRY_MS,
          () => void refresh.refreshRecurringOccurrences(),
        )
      }
      core.update(state => ({
        ...(tasks.status === 'fulfilled' &&
          claimIfNewest('taskOccurrences') && {
            tasks: merger.tasks(
              state,
              ...replaceGenerated(state.tasks, tasks.value, isGeneratedTaskOccurrence),
            ),
          }),
        ...(events.status === 'fulfilled' &&
          claimIfNewest('eventOccurrences') && {
            events: merger.events(
              state,
              ...replaceGenerated(state.events, events.value, isGeneratedEventOccurrence),
            ),
          }),
      }))
    },

    async refreshTodayPlan() {
      if (!canFetch()) return
      const isCurrent = createSignedInFreshnessCheck()
      const {claimIfNewest} = beginListFetch()
      const todayPlan = await fetchPlan(today())
      if (isCurrent() && claimIfNewest('plan')) core.update({todayPlan})
    },

    async refreshWorkspaceMembers() {
      if (!canFetch()) return
      const isCurrent = createSignedInFreshnessCheck()
      const listFetch = beginListFetch()
      const workspaces = await fetchList<Workspace>(core, '/workspaces').catch(() => null)
      if (isCurrent()) core.update(state => mergeFetchedLists(listFetch, state, {workspaces}))
    },

    async refreshNoteSharing() {
      if (!canFetch()) return
      const isCurrent = createSignedInFreshnessCheck()
      sharingRequests += 1
      const requestNumber = sharingRequests
      const position = core.writeTracker.getPosition()
      const fetched = await fetchList<Note>(core, '/notes').catch(() => null)
      if (!isCurrent() || requestNumber !== sharingRequests || !fetched) return
      core.update(({notes}) => ({
        notes: applyNoteSharingMetadata(
          notes,
          core.writeTracker.preserveNewerRecords('note', fetched, notes, position),
        ),
      }))
      await removeInaccessibleNotes(fetched, isCurrent)
    },

    requestFallbackRefresh() {
      if (hasSnapshot || hasFallenBack) return
      hasFallenBack = true
      void refresh.refreshAll()
    },
    markSnapshotReceived: () => void (hasSnapshot = true),
    expectSnapshot: () => void (hasSnapshot = false),
  }

  // After undoing a delete, refreshes the occurrences: the series may have been deleted remotely while the
  // record was hidden, and only the lists show that.
  let fetchCountBeforeDelete = 0
  core.watch(
    () => [core.get().pendingDelete],
    () => {
      if (core.get().pendingDelete) fetchCountBeforeDelete = fetchTracker.count()
      else if (fetchTracker.count() > fetchCountBeforeDelete)
        void refresh.refreshRecurringOccurrences()
    },
  )
  core.watch(
    () => {
      const {isAuthenticated, isBootstrapping} = core.session()
      return [isAuthenticated, isBootstrapping, core.get().isHydrated, core.generation()]
    },
    () => {
      if (!core.isReady()) return undefined
      if (core.session().isAuthenticated) {
        if (isSignedOutDataCleared) {
          isSignedOutDataCleared = false
          hasFallenBack = false
          core.updateWithoutPersisting({isLoading: true})
        }
        return core.scheduleTimeout(FALLBACK_DELAY_MS, refresh.requestFallbackRefresh)
      }
      // Signed out: clears the data.
      void refresh.refreshAll()
      return undefined
    },
  )
  return refresh
}
