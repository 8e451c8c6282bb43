import {getServiceMessage} from '@/auth/api/errors'
import {toLocalDateInput, toLocalDateTimeSeconds} from '@/i18n/dates'
import type {DataOperations} from '../context'
import {dataCopy} from '../copy'
import {applyNoteSharingMetadata} from '../model/noteProtection'
import {
  emptyTodayOverview,
  extractTodayPlan,
  mapOverviewTasks,
  rebuildTodayOverview,
} from '../model/overview'
import {canonicalizeTaskHierarchy, findTaskInTree, replaceTaskInTaskTree} from '../model/taskTree'
import {isSameRecord} from '../outbox/queue'
import {getEventOccurrencesRangePath, getEventsRangePath} from '../recurrence/events'
import {calendarWindow} from '../recurrence/payloads'
import {
  isEventSeriesOccurrence,
  isTaskSeriesOccurrence,
  normalizeTaskRecurrenceMetadata,
} from '../recurrence/rules'
import {getTaskOccurrencesRangePath} from '../recurrence/tasks'
import {isLocallyDeletedTaskSeries} from '../recurrence/tombstones'
import type {StoreCore, StoreState} from '../store/core'
import {whenReady} from '../store/whenReady'
import type {CalendarEvent, Note, Task, Workspace} from '../types'
import {createListed, recordsIn} from './listed'

const FALLBACK_DELAY_MS = 3000
const OCCURRENCES_RETRY_MS = 15_000

export type ListedCollection =
  | 'tasks'
  | 'taskOccurrences'
  | 'notes'
  | 'events'
  | 'eventOccurrences'
  | 'workspaces'

export interface Refresh extends Pick<
  DataOperations,
  'refreshAll' | 'refreshEvents' | 'refreshTasks' | 'refreshTask'
> {
  /** Note this before asking the service for lists. It then says which of them are still the newest. */
  beginRead: () => (collection: ListedCollection) => boolean
  /** What a snapshot of the account leaves out. */
  refreshRecurringOccurrences: () => Promise<void>
  refreshWorkspaceMembers: () => Promise<void>
  refreshNoteSharing: () => Promise<void>
  /** Loads the account once when the realtime connection gives no snapshot. */
  requestFallbackRefresh: () => void
  /** The snapshot has come, so no fallback is needed. */
  markSnapshotReceived: () => void
  /** A new connection owes a snapshot again. */
  expectSnapshot: () => void
}

/** Worked out from the rule of its series, without a record of its own. */
export const isGeneratedTaskOccurrence = (task: Task): boolean =>
  isTaskSeriesOccurrence(task) && task.isVirtual !== false
export const isGeneratedEventOccurrence = (event: CalendarEvent): boolean =>
  isEventSeriesOccurrence(event) && event.isVirtual !== false

type Reply = PromiseSettledResult<unknown>

const replyOf = (reply: Reply) => (reply.status === 'fulfilled' ? reply.value : undefined)

/** The first of the values that names a day; times of day don't. */
const dayOf = (...values: unknown[]) =>
  Date.parse(values.find((value): value is string => /^\d{4}-/.test(String(value))) ?? '')

/**
 * The events that a list of that part of the calendar says nothing about. Those worked out from a rule
 * are left to the service.
 */
function eventsBeyond({from, to}: {from: Date; to: Date}, events: readonly CalendarEvent[]) {
  return events.filter(event => {
    const isBeyond =
      dayOf(event.date, event.start) > to.getTime() ||
      dayOf(event.allDayEndDate, event.end, event.date, event.start) < from.getTime()
    return isBeyond && !isGeneratedEventOccurrence(event)
  })
}

/** What stays of the held records with the stored ones that were read, and the generated ones apart. */
function replaceGenerated<Item extends {id: string; subtasks?: Item[]}>(
  held: readonly Item[],
  reply: Reply,
  isGenerated: (item: Item) => boolean,
): [stored: Item[], generated: Item[]] {
  const kept = held.filter(item => !isGenerated(item))
  const byId = new Map(kept.map(item => [item.id, item]))
  const read = recordsIn<Item>(replyOf(reply))
  const stored = read
    .filter(item => !isGenerated(item))
    // The list of occurrences says nothing of their subtasks.
    .map(item => {
      const subtasks = byId.get(item.id)?.subtasks
      return subtasks ? {...item, subtasks} : item
    })
  return [[...kept, ...stored], read.filter(isGenerated)]
}

export function createRefresh(core: StoreCore): Refresh {
  let occurrenceRefreshes = 0
  let sharingRequests = 0
  let hasSnapshot = false
  let hasFallenBack = false
  let isEmptied = false

  const canFollowUp = () => core.isReady() && core.session().isAuthenticated
  const today = () => new Date(core.now())

  // Answers may overtake one another. An older one must not replace what a newer one has brought.
  let reads = 0
  const latest: Record<ListedCollection, number> = {
    tasks: 0,
    taskOccurrences: 0,
    notes: 0,
    events: 0,
    eventOccurrences: 0,
    workspaces: 0,
  }
  const beginRead = () => {
    reads += 1
    const read = reads
    return (collection: ListedCollection) => {
      if (read < latest[collection]) return false
      latest[collection] = read
      return true
    }
  }

  /** Signed out, nothing may be seen. The same user, signed in again, has to be sent everything. */
  function empty(lists: Partial<StoreState>) {
    isEmptied = true
    core.update({...lists, cursor: null})
  }

  async function loadAll() {
    const isCurrent = core.guard()
    if (!core.session().isAuthenticated) {
      occurrenceRefreshes += 1
      empty({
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
      await core.modules.flush.whenFlushed()
      await core.modules.flush.flushOutbox()
      if (!isCurrent()) return
      sharingRequests += 1
      core.update({error: null}, true)
      await readEverything(isCurrent)
    } catch (error) {
      if (isCurrent())
        core.update({error: getServiceMessage(error) ?? dataCopy.errors.loadFailed}, true)
    }
    if (isCurrent()) core.update({isLoading: false}, true)
  }

  async function readEverything(isCurrent: () => boolean) {
    const now = core.now()
    const mark = core.confirmed.mark()
    const isNewest = beginRead()
    const window = calendarWindow(now)
    const moment = encodeURIComponent(toLocalDateTimeSeconds(today()))
    const day = encodeURIComponent(toLocalDateInput(today()))
    const replies = await Promise.allSettled([
      core.request('/tasks'),
      core.request(getTaskOccurrencesRangePath(now)),
      core.request('/notes'),
      core.request(getEventsRangePath(now)),
      core.request(getEventOccurrencesRangePath(now)),
      core.request('/workspaces'),
      core.request(`/workspaces/overview/today?date=${moment}`),
      core.request(`/ai-plan?date=${day}`),
    ])
    if (!isCurrent()) return
    const [tasks, taskOccurrences, notes, events, eventOccurrences, workspaces, overview, plan] =
      replies
    const has = (reply: Reply, collection: ListedCollection) =>
      reply.status === 'fulfilled' && isNewest(collection)
    const failed = [tasks, taskOccurrences, notes, events, workspaces, overview].find(
      reply => reply.status === 'rejected',
    )
    const listed = createListed(core, mark)
    core.update(state => {
      const lists: Partial<StoreState> = {
        ...(has(tasks, 'tasks') && {
          tasks: listed.tasks(
            state,
            recordsIn(replyOf(tasks)),
            Array.isArray(replyOf(taskOccurrences)) && isNewest('taskOccurrences')
              ? recordsIn(replyOf(taskOccurrences))
              : state.tasks.filter(isGeneratedTaskOccurrence),
          ),
        }),
        ...(has(notes, 'notes') && {notes: listed.notes(state, recordsIn(replyOf(notes)))}),
        ...(has(events, 'events') && {
          events: listed.events(
            state,
            [...eventsBeyond(window, state.events), ...recordsIn<CalendarEvent>(replyOf(events))],
            Array.isArray(replyOf(eventOccurrences)) && isNewest('eventOccurrences')
              ? recordsIn(replyOf(eventOccurrences))
              : state.events.filter(isGeneratedEventOccurrence),
          ),
        }),
        ...(has(workspaces, 'workspaces') && {
          workspaces: listed.workspaces(state, recordsIn(replyOf(workspaces))),
        }),
      }
      return {
        ...lists,
        todayOverview:
          listed.todayOverview({...state, ...lists}, replyOf(overview)) ??
          rebuildTodayOverview(state, lists, today()),
        ...(plan.status === 'fulfilled' && {todayPlan: extractTodayPlan(plan.value)}),
        error: failed ? (getServiceMessage(failed.reason) ?? dataCopy.errors.partialLoad) : null,
      }
    })
  }

  async function loadEvents() {
    const isCurrent = core.guard()
    if (!core.session().isAuthenticated) {
      empty({events: []})
      return
    }
    const mark = core.confirmed.mark()
    const isNewest = beginRead()
    const now = core.now()
    try {
      const [events, occurrences] = await Promise.all([
        core.request(getEventsRangePath(now)),
        core.request(getEventOccurrencesRangePath(now)),
      ])
      if (!isCurrent() || !isNewest('events')) return
      core.update(state => ({
        events: createListed(core, mark).events(
          state,
          [...eventsBeyond(calendarWindow(now), state.events), ...recordsIn<CalendarEvent>(events)],
          isNewest('eventOccurrences')
            ? recordsIn(occurrences)
            : state.events.filter(isGeneratedEventOccurrence),
        ),
      }))
    } catch (error) {
      if (isCurrent()) {
        core.update({error: getServiceMessage(error) ?? dataCopy.errors.eventsLoadFailed}, true)
      }
    }
  }

  async function refreshTasks() {
    if (!core.isReady()) return
    const isCurrent = core.guard()
    if (!core.session().isAuthenticated) {
      empty({tasks: [], isLoading: false, error: null})
      return
    }
    core.update({error: null}, true)
    const mark = core.confirmed.mark()
    const isNewest = beginRead()
    try {
      const [tasks, occurrences] = await Promise.all([
        core.request('/tasks'),
        core.request(getTaskOccurrencesRangePath(core.now())),
      ])
      if (isCurrent() && isNewest('tasks')) {
        core.update(state => ({
          tasks: createListed(core, mark).tasks(
            state,
            recordsIn(tasks),
            isNewest('taskOccurrences')
              ? recordsIn(occurrences)
              : state.tasks.filter(isGeneratedTaskOccurrence),
          ),
        }))
      }
    } catch (error) {
      if (isCurrent()) {
        core.update({error: getServiceMessage(error) ?? dataCopy.errors.tasksLoadFailed}, true)
      }
    }
    if (isCurrent()) core.update({isLoading: false}, true)
  }

  core.onReset(() => {
    occurrenceRefreshes += 1
    hasSnapshot = false
    hasFallenBack = false
  })

  const refresh: Refresh = {
    refreshAll: whenReady(core, loadAll),
    refreshEvents: whenReady(core, loadEvents),
    refreshTasks,
    beginRead,

    async refreshTask(taskId) {
      core.requireAuthenticated()
      const isCurrent = core.guard()
      const mark = core.confirmed.mark()
      const reply = await core.request(`/tasks/${encodeURIComponent(taskId)}`)
      const read = recordsIn<Task>([reply])[0]
      if (!read) throw new Error(dataCopy.errors.wrongObject)
      const task = normalizeTaskRecurrenceMetadata(read)
      if (!isCurrent() || isLocallyDeletedTaskSeries(task, core.get().localSeriesTombstones)) {
        return task
      }
      core.update(state => {
        const held = findTaskInTree(state.tasks, task.id)
        const own = state.outbox.filter(item =>
          isSameRecord(item, {kind: 'task', localId: task.id}),
        )
        const [current] = createListed(core, mark).tasks(
          {...state, tasks: held ? [held] : [], outbox: own},
          // The reply says nothing of subtasks.
          [{...task, subtasks: task.subtasks ?? held?.subtasks}],
          [],
        )
        if (!current) return {}
        return {
          tasks: held
            ? replaceTaskInTaskTree(state.tasks, task.id, current)
            : canonicalizeTaskHierarchy([...state.tasks, current]),
          todayOverview: mapOverviewTasks(state.todayOverview, list =>
            findTaskInTree(list, task.id) ? replaceTaskInTaskTree(list, task.id, current) : list,
          ),
        }
      })
      return task
    },

    async refreshRecurringOccurrences() {
      if (!canFollowUp()) return
      const isCurrent = core.guard()
      occurrenceRefreshes += 1
      const own = occurrenceRefreshes
      const mark = core.confirmed.mark()
      const isNewest = beginRead()
      const [tasks, events] = await Promise.allSettled([
        core.request(getTaskOccurrencesRangePath(core.now())),
        core.request(getEventOccurrencesRangePath(core.now())),
      ])
      if (own !== occurrenceRefreshes || !isCurrent()) return
      if (tasks.status === 'rejected' || events.status === 'rejected') {
        // The service tells only once that a series has changed.
        core.later(OCCURRENCES_RETRY_MS, () => {
          if (own === occurrenceRefreshes) void refresh.refreshRecurringOccurrences()
        })
      }
      const listed = createListed(core, mark)
      core.update(state => {
        const lists = {
          ...(Array.isArray(replyOf(tasks)) &&
            isNewest('taskOccurrences') && {
              tasks: listed.tasks(
                state,
                ...replaceGenerated(state.tasks, tasks, isGeneratedTaskOccurrence),
              ),
            }),
          ...(Array.isArray(replyOf(events)) &&
            isNewest('eventOccurrences') && {
              events: listed.events(
                state,
                ...replaceGenerated(state.events, events, isGeneratedEventOccurrence),
              ),
            }),
        }
        return lists.tasks || lists.events
          ? {...lists, todayOverview: rebuildTodayOverview(state, lists, today())}
          : {}
      })
    },

    async refreshWorkspaceMembers() {
      if (!canFollowUp()) return
      const isCurrent = core.guard()
      const mark = core.confirmed.mark()
      const isNewest = beginRead()
      const reply = await core.request('/workspaces').catch(() => null)
      if (!isCurrent() || !Array.isArray(reply) || !isNewest('workspaces')) return
      core.update(state => ({
        workspaces: createListed(core, mark).workspaces(state, recordsIn<Workspace>(reply)),
      }))
    },

    async refreshNoteSharing() {
      if (!canFollowUp()) return
      const isCurrent = core.guard()
      sharingRequests += 1
      const own = sharingRequests
      const reply = await core.request('/notes').catch(() => null)
      if (!isCurrent() || own !== sharingRequests || !Array.isArray(reply)) return
      core.update(({notes}) => ({notes: applyNoteSharingMetadata(notes, recordsIn<Note>(reply))}))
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
  let readsBeforeDelete = 0
  core.watch(
    () => [core.get().pendingDelete],
    () => {
      const readsSoFar = reads + occurrenceRefreshes
      if (core.get().pendingDelete) readsBeforeDelete = readsSoFar
      else if (readsSoFar > readsBeforeDelete) void refresh.refreshRecurringOccurrences()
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
          core.update({isLoading: true}, true)
        }
        return core.later(FALLBACK_DELAY_MS, refresh.requestFallbackRefresh)
      }
      refresh.requestFallbackRefresh()
      return undefined
    },
  )
  return refresh
}
