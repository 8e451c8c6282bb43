import {ApiError, getUserFacingMessage} from '@/auth/api/errors'
import {toLocalDateInput, toLocalDateTimeSeconds} from '@/i18n/dates'
import {DAY_MS} from '@/i18n/units'
import {dataCopy} from '../copy'
import {applyNoteSharingMetadata} from '../model/noteProtection'
import {datePlan, emptyTodayOverview, extractTodayPlan} from '../store/overview'
import {removeRecord} from '../store/records'
import {isForbidden, isNotFoundError} from '../flush/send'
import {type CalendarWindow, calendarWindow} from '../recurrence/payloads'
import {getTaskOccurrencesRangePath} from '../recurrence/tasks'
import type {StoreCore, StoreState} from '../store/core'
import type {OutboxFlush, Refresh, SnapshotApplier} from '../store/moduleInterfaces'
import {deferUntilReady} from '../store/deferUntilReady'
import type {Note, Task, Workspace} from '../types'
import {
  adoptOverview,
  isGeneratedEventOccurrence,
  isGeneratedTaskOccurrence,
  replaceGenerated,
} from '../lists/listMerger'
import {fetchEventOccurrences, fetchEvents, fetchList} from '../lists/fetchLists'
import {createRecordFetcher} from './recordFetcher'
import {createListFetchTracker, mergeFetchedLists, isStaleFetch} from '../lists/listFetchTracker'

/** A month with the weeks around it, and time to read on before somebody gets to the end. */
const SEEN_AT_ONCE_MS = 60 * DAY_MS
const FALLBACK_DELAY_MS = 3000
const OCCURRENCES_RETRY_MS = 15_000

/** What the service says of a list beats our own words; that there is no connection is known. */
const reasonOf = (error: unknown, otherwise: string) =>
  error instanceof ApiError ? getUserFacingMessage(error, otherwise) : otherwise

const valueOf = <Value>(reply: PromiseSettledResult<Value>) =>
  reply.status === 'fulfilled' ? reply.value : null

interface RefreshNeeds {
  flush: OutboxFlush
  snapshots: SnapshotApplier
}

export function createRefresh(core: StoreCore, {flush, snapshots}: RefreshNeeds): Refresh {
  let cancelRetry = () => {}
  let sharingRequests = 0
  let hasSnapshot = false
  let hasFallenBack = false
  let isEmptied = false

  const canFollowUp = () => core.isReady() && core.session().isAuthenticated
  const today = () => new Date(core.now())

  /** Says later whether an answer may still be shown. */
  function createSignedInFreshnessCheck() {
    const isCurrent = core.createFreshnessCheck()
    return () => isCurrent() && core.session().isAuthenticated
  }

  /** Around a day far from today that somebody has looked at. */
  let farWindow: CalendarWindow | null = null
  let farReading = Promise.resolve(true)
  const eventWindows = () => [calendarWindow(core.now()), ...(farWindow ? [farWindow] : [])]
  const readings = createListFetchTracker(core, snapshots)
  const beginListFetch = () => readings.begin(eventWindows())

  /** Signed out, nothing may be seen. The same user, signed in again, has to be sent everything. */
  function clearSignedOutData(lists: Partial<StoreState>) {
    isEmptied = true
    core.update({...lists, cursor: null})
  }

  async function loadAll({keepsError = false} = {}) {
    const isCurrent = createSignedInFreshnessCheck()
    if (!core.session().isAuthenticated) {
      clearSignedOutData({
        tasks: [],
        notes: [],
        events: [],
        workspaces: [],
        todayOverview: emptyTodayOverview,
        todayPlan: null,
        error: null,
        isLoading: false,
      })
      return
    }
    try {
      await flush.whenFlushed()
      await flush.flushOutbox()
      if (!isCurrent()) return
      sharingRequests += 1
      if (!keepsError) core.updateWithoutPersisting({error: null})
      await readEverything(isCurrent)
    } catch (error) {
      if (isCurrent())
        core.updateWithoutPersisting({error: reasonOf(error, dataCopy.errors.loadFailed)})
    }
    if (isCurrent()) core.updateWithoutPersisting({isLoading: false})
  }

  async function readEverything(isCurrent: () => boolean): Promise<void> {
    const reading = beginListFetch()
    const day = today()
    const moment = encodeURIComponent(toLocalDateTimeSeconds(day))
    const replies = await Promise.allSettled([
      fetchList<Task>(core, '/tasks'),
      fetchList<Task>(core, getTaskOccurrencesRangePath(reading.startedAt)),
      fetchList<Note>(core, '/notes'),
      fetchEvents(core, reading.windows),
      fetchEventOccurrences(core, reading.windows),
      fetchList<Workspace>(core, '/workspaces'),
      core.request(`/workspaces/overview/today?date=${moment}`),
      // A service without a plan for the day may answer 404.
      core.request(`/ai-plan?date=${toLocalDateInput(day)}`).catch((error: unknown) => {
        if (isNotFoundError(error)) return null
        throw error
      }),
    ] as const)
    if (!isCurrent()) return
    const [tasks, taskOccurrences, notes, events, eventOccurrences, workspaces, overview, plan] =
      replies
    const isOld = isStaleFetch(reading, core.get(), {
      tasks: valueOf(tasks),
      notes: valueOf(notes),
      events: valueOf(events),
      workspaces: valueOf(workspaces),
    })
    if (isOld) return readEverything(isCurrent)
    const failed = [tasks, taskOccurrences, notes, events, workspaces, overview].find(
      reply => reply.status === 'rejected',
    )
    core.update(state => {
      const lists = mergeFetchedLists(reading, state, {
        tasks: valueOf(tasks),
        taskOccurrences: valueOf(taskOccurrences),
        notes: valueOf(notes),
        events: valueOf(events),
        eventOccurrences: valueOf(eventOccurrences),
        workspaces: valueOf(workspaces),
      })
      return {
        ...lists,
        ...(plan.status === 'fulfilled' &&
          reading.claimIfNewest('plan') && {
            todayPlan: datePlan(extractTodayPlan(plan.value), day),
          }),
        error: failed ? reasonOf(failed.reason, dataCopy.errors.partialLoad) : null,
      }
    })
    adoptOverview(core, reading.merger, valueOf(overview))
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
    const mark = core.writeTracker.getPosition()
    const removeIfRevoked = async (id: string) => {
      const isRevoked = await core.request(`/note-sharing/access/${encodeURIComponent(id)}`).then(
        () => false,
        (error: unknown) => isNotFoundError(error) || isForbidden(error),
      )
      const isUnchanged = core.writeTracker.getPosition() === mark && !isQueued(id)
      if (isRevoked && isUnchanged && isCurrent())
        core.update(state => removeRecord(state, 'note', id))
    }
    const omitted = core.get().notes.filter(({id}) => !ids.has(id) && !isQueued(id))
    await Promise.all(omitted.map(({id}) => removeIfRevoked(id)))
  }

  async function readAllEvents(isCurrent: () => boolean): Promise<void> {
    const reading = beginListFetch()
    const [events, eventOccurrences] = await Promise.all([
      fetchEvents(core, reading.windows),
      fetchEventOccurrences(core, reading.windows),
    ])
    if (!isCurrent()) return
    if (isStaleFetch(reading, core.get(), {events})) return readAllEvents(isCurrent)
    core.update(state => mergeFetchedLists(reading, state, {events, eventOccurrences}))
  }

  async function readTasks(isCurrent: () => boolean): Promise<void> {
    const reading = beginListFetch()
    const [tasks, taskOccurrences] = await Promise.all([
      fetchList<Task>(core, '/tasks'),
      fetchList<Task>(core, getTaskOccurrencesRangePath(core.now())),
    ])
    if (!isCurrent()) return
    if (isStaleFetch(reading, core.get(), {tasks})) return readTasks(isCurrent)
    core.update(state => mergeFetchedLists(reading, state, {tasks, taskOccurrences}))
  }

  async function loadEvents() {
    const isCurrent = createSignedInFreshnessCheck()
    if (!core.session().isAuthenticated) {
      clearSignedOutData({events: []})
      return
    }
    try {
      await readAllEvents(isCurrent)
    } catch (error) {
      if (isCurrent()) {
        core.updateWithoutPersisting({error: reasonOf(error, dataCopy.errors.eventsLoadFailed)})
      }
    }
  }

  async function refreshTasks() {
    if (!core.isReady()) return
    const isCurrent = createSignedInFreshnessCheck()
    if (!core.session().isAuthenticated) {
      clearSignedOutData({tasks: [], isLoading: false, error: null})
      return
    }
    core.updateWithoutPersisting({error: null})
    try {
      await readTasks(isCurrent)
    } catch (error) {
      if (isCurrent()) {
        core.updateWithoutPersisting({error: reasonOf(error, dataCopy.errors.tasksLoadFailed)})
      }
    }
    if (isCurrent()) core.updateWithoutPersisting({isLoading: false})
  }

  core.onReset(() => {
    cancelRetry()
    farWindow = null
    hasSnapshot = false
    hasFallenBack = false
  })

  const refresh: Refresh = {
    refreshAll: deferUntilReady(core, loadAll),
    retryFailedLoad: () => loadAll({keepsError: true}),
    refreshAfterEdit: () =>
      void core.isReachable().then(isThere => (isThere ? refresh.refreshAll() : undefined)),
    refreshEvents: deferUntilReady(core, loadEvents),
    refreshTasks,
    beginListFetch,
    ...createRecordFetcher(core, {createSignedInFreshnessCheck, snapshots}),

    async loadEventsAround(day) {
      if (!canFollowUp()) return true
      const isHeld = ({from, to}: CalendarWindow) =>
        day.getTime() - from.getTime() >= SEEN_AT_ONCE_MS &&
        to.getTime() - day.getTime() >= SEEN_AT_ONCE_MS
      if (isHeld(calendarWindow(core.now()))) return true
      // It may still be on its way.
      if (farWindow && isHeld(farWindow)) return farReading
      const isCurrent = createSignedInFreshnessCheck()
      const wanted = calendarWindow(day)
      farWindow = wanted
      farReading = readAllEvents(isCurrent).then(
        () => true,
        () => {
          // Whoever looks there again tries again.
          if (farWindow === wanted) farWindow = null
          return false
        },
      )
      return farReading
    },

    async refreshRecurringOccurrences() {
      if (!canFollowUp()) return
      const isCurrent = createSignedInFreshnessCheck()
      cancelRetry()
      const {windows, merger, claimIfNewest} = beginListFetch()
      const [tasks, events] = await Promise.allSettled([
        fetchList<Task>(core, getTaskOccurrencesRangePath(core.now())),
        fetchEventOccurrences(core, windows),
      ])
      if (!isCurrent()) return
      if (tasks.status === 'rejected' || events.status === 'rejected') {
        // The service tells only once that a series has changed.
        cancelRetry()
        cancelRetry = core.scheduleTimeout(
          OCCURRENCES_RETRY_MS,
          () => void refresh.refreshRecurringOccurrences(),
        )
      }
      core.update(state => {
        const lists = {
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
        }
        return lists
      })
    },

    async refreshWorkspaceMembers() {
      if (!canFollowUp()) return
      const isCurrent = createSignedInFreshnessCheck()
      const reading = beginListFetch()
      const workspaces = await fetchList<Workspace>(core, '/workspaces').catch(() => null)
      if (isCurrent()) core.update(state => mergeFetchedLists(reading, state, {workspaces}))
    },

    async refreshNoteSharing() {
      if (!canFollowUp()) return
      const isCurrent = createSignedInFreshnessCheck()
      sharingRequests += 1
      const own = sharingRequests
      const mark = core.writeTracker.getPosition()
      const read = await fetchList<Note>(core, '/notes').catch(() => null)
      if (!isCurrent() || own !== sharingRequests || !read) return
      core.update(({notes}) => ({
        notes: applyNoteSharingMetadata(
          notes,
          core.writeTracker.preserveNewerRecords('note', read, notes, mark),
        ),
      }))
      await removeInaccessibleNotes(read, isCurrent)
    },

    requestFallbackRefresh() {
      if (hasSnapshot || hasFallenBack) return
      hasFallenBack = true
      void refresh.refreshAll()
    },
    markSnapshotReceived: () => void (hasSnapshot = true),
    expectSnapshot: () => void (hasSnapshot = false),
  }

  // An occurrence that comes back after an undo may belong to a series that has gone meanwhile, which
  // only the lists tell.
  let readingsBeforeDelete = 0
  core.watch(
    () => [core.get().pendingDelete],
    () => {
      if (core.get().pendingDelete) readingsBeforeDelete = readings.count()
      else if (readings.count() > readingsBeforeDelete) void refresh.refreshRecurringOccurrences()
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
        if (isEmptied) {
          isEmptied = false
          hasFallenBack = false
          core.updateWithoutPersisting({isLoading: true})
        }
        return core.scheduleTimeout(FALLBACK_DELAY_MS, refresh.requestFallbackRefresh)
      }
      // Nobody is signed in: what the account held leaves the screen.
      void refresh.refreshAll()
      return undefined
    },
  )
  return refresh
}
