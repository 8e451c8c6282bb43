/** Turns the lists that the service sends into what this device has to show. */
import {isRecord} from '@/auth/api/errors'
import {dataCopy} from '../copy'
import {reuseEqualRecords, uniqueById} from '../model/lists'
import {preserveCachedSharedNotes, protectCachedCallNoteContent} from '../model/noteProtection'
import {
  canonicalizeTodayOverviewTasks,
  mapOverviewEvents,
  mapOverviewTasks,
} from '../store/overview'
import {coerceRecord, coerceRecords} from '../store/coerceRecords'
import {filterPendingOverview, withoutPendingDelete} from '../store/removal'
import {withSynced} from '../model/syncState'
import {findTaskInTree, nestSubtasks} from '../model/taskTree'
import {applyQueuedChanges} from '../outbox/applyQueuedChanges'
import {isCreateWithRemoteId, hasQueuedNoteText} from '../outbox/queue'
import {mergeEventsWithOccurrences} from '../recurrence/events'
import {
  getEventIdentity,
  getTaskIdentity,
  getTaskRecurringValue,
  isEventSeriesOccurrence,
  isTaskSeriesOccurrence,
} from '../recurrence/rules'
import {mergeTasksWithOccurrences} from '../recurrence/tasks'
import {
  filterLocallyDeletedEventSeries,
  filterLocallyDeletedSeriesFromOverview,
  filterLocallyDeletedTaskSeries,
} from '../recurrence/tombstones'
import type {StoreCore, StoreState} from '../store/core'
import type {ListMerger, SnapshotApplier} from '../store/moduleInterfaces'
import {reduceEvents, reduceTasks} from '../store/reducers'
import type {
  CalendarEvent,
  Note,
  OutboxItem,
  RecordKind,
  RecurringRule,
  SyncedRecord,
  Task,
  TodayOverview,
  Workspace,
} from '../types'
import {reuseStoredRecords} from './reuseStoredRecords'

/** A list without members says nothing of them; null says that there are none. */
export function preserveCachedWorkspaceMembers(
  fetched: Workspace[],
  cached: readonly Workspace[],
): Workspace[] {
  const known = new Map(cached.map(({id, members}) => [id, members]))
  return fetched.map(workspace => {
    const members = known.get(workspace.id)
    return Object.hasOwn(workspace, 'members') || !members ? workspace : {...workspace, members}
  })
}

/** Worked out from the rule of its series, without a record of its own. */
export const isGeneratedTaskOccurrence = (task: Task): boolean =>
  task.isVirtual !== false && isTaskSeriesOccurrence(task)
export const isGeneratedEventOccurrence = (event: CalendarEvent): boolean =>
  event.isVirtual !== false && isEventSeriesOccurrence(event)

/** What stays of the held records with the stored ones that were read, and the generated ones apart. */
export function replaceGenerated<Item extends {id: string; subtasks?: unknown}>(
  held: readonly Item[],
  read: readonly Item[],
  isGenerated: (item: Item) => boolean,
): [stored: Item[], generated: Item[]] {
  const kept = held.filter(item => !isGenerated(item))
  const byId = new Map(kept.map(item => [item.id, item]))
  const stored = read
    .filter(item => !isGenerated(item))
    // The list of occurrences says nothing of their subtasks.
    .map(item => {
      const subtasks = byId.get(item.id)?.subtasks
      return subtasks ? {...item, subtasks} : item
    })
  return [[...kept, ...stored], read.filter(isGenerated)]
}

/** Two of one kind that share none of these are two different things, though they begin together. */
const TELLING_FIELDS = ['title', 'name', 'description', 'goal', 'location'] as const

/**
 * Whether the service's record could be one that was made here, sent, and not confirmed, or an
 * occurrence of such a series: it would stand beside the one that is shown already, under another id.
 * Others may have changed it by now, so it needn't say the same throughout.
 */
export const matchesUnconfirmedCreate = (
  outbox: readonly OutboxItem[],
  kind: RecordKind,
  record: object,
  held: readonly {id: string}[],
): boolean => {
  const rule = kind === 'task' || kind === 'event' ? getTaskRecurringValue(record) : null
  const isSameRule = ({payload = {}}: OutboxItem) => {
    const {recurrence} = (payload.seriesPayload ?? {}) as {recurrence?: RecurringRule}
    return rule?.rrule === recurrence?.rrule && rule?.dtstart === recurrence?.dtstart
  }
  const isAlike = ({localId, payload}: OutboxItem) => {
    const made = {...payload, ...held.find(({id}) => id === localId)} as Record<string, unknown>
    const read = record as Record<string, unknown>
    return TELLING_FIELDS.some(
      field => made[field] && (made[field] === read[field] || payload?.[field] === read[field]),
    )
  }
  return outbox.some(
    item =>
      isCreateWithRemoteId(item) &&
      item.wasSent &&
      (rule
        ? item.kind === `${kind}Series` && isSameRule(item)
        : item.kind === kind && isAlike(item)),
  )
}

/** The generated occurrences before the list, unless one of them has a record of its own by now. */
function withGenerated<Item extends Task | CalendarEvent>(
  generated: readonly Item[],
  read: readonly Item[],
  getIdentity: (item: Item) => string,
  merge: (generated: readonly Item[], read: readonly Item[]) => Item[],
): Item[] {
  const own = new Set(read.filter(({seriesId, series}) => seriesId || series).map(getIdentity))
  return own.size > 0 && generated.some(item => own.has(getIdentity(item)))
    ? merge(generated, read)
    : [...generated, ...read]
}

/** A record that waits to be created has more to it here than its queued change says. */
function addUnconfirmedCreates<Item extends SyncedRecord & {subtasks?: Item[]}>(
  kind: RecordKind,
  outbox: readonly OutboxItem[],
  read: Item[],
  held: readonly Item[],
): Item[] {
  const made = new Set<string>()
  for (const item of outbox) {
    if (item.kind === kind && item.operation === 'create') made.add(item.localId)
  }
  if (made.size === 0) return read
  for (const {id} of read) made.delete(id)
  const missing = held.filter(({id}) => made.has(id))
  const waiting = missing.map(item => (item.subtasks ? {...item, subtasks: []} : item))
  // Projects are shown in this order, the newest first.
  return kind === 'workspace' ? [...waiting, ...read] : [...read, ...waiting]
}

/**
 * Replaces the overview derived from the records with the service's own. Tasks that only the service's
 * overview lists join the others, so they can be edited and deleted like any task.
 */
export function adoptOverview(core: StoreCore, listed: ListMerger, overview: unknown) {
  const todayOverview = listed.todayOverview(core.get(), overview)
  if (!todayOverview) return
  const {overdue, dueToday, upcoming} = todayOverview.tasks
  const {tasks} = core.get()
  const unlisted = uniqueById([...overdue, ...dueToday, ...upcoming]).filter(
    ({id}) => !findTaskInTree(tasks, id),
  )
  if (unlisted.length > 0) core.update({tasks: [...tasks, ...unlisted]})
  // On its own: changed tasks derive the overview anew.
  core.updateWithoutPersisting({todayOverview})
}

/** `mark` is a moment of `core.confirmed` before which the service didn't read the lists. */
export function createListMerger(
  core: StoreCore,
  mark: number,
  holdBack: SnapshotApplier['deferRecord'],
): ListMerger {
  function withoutUnconfirmed<Item extends SyncedRecord>(
    kind: RecordKind,
    outbox: readonly OutboxItem[],
    read: Item[],
    held: readonly Item[],
  ): Item[] {
    if (!outbox.some(item => item.wasSent && isCreateWithRemoteId(item))) return read
    const known = new Set(held.map(({id}) => id))
    return read.filter(record => {
      if (known.has(record.id) || !matchesUnconfirmedCreate(outbox, kind, record, held)) return true
      // Once a series is confirmed, its rule gives these again.
      const isGenerated = (record as Partial<Task>).isVirtual
      if (!isGenerated) holdBack(kind, record)
      return false
    })
  }

  function mergeWithHeld<Item extends SyncedRecord & {subtasks?: Item[]}>(
    kind: RecordKind,
    state: StoreState,
    read: Item[],
    held: Item[],
    /** What a newer copy must not take from the one that is held. */
    protect = (_held: Item | undefined, record: Item) => record,
  ): Item[] {
    const now = core.nowIso()
    // Read once: each reading of a text looks up the language.
    const {synced: message} = dataCopy.sync
    const take = (item: Item, old?: Item) => {
      const record: Item = withSynced(coerceRecord(kind, item), now, message)
      return kind === 'task' && !record.subtasks ? {...record, subtasks: []} : protect(old, record)
    }
    const kept = core.writeTracker.preserveNewerRecords(
      kind,
      reuseStoredRecords(read, held, take),
      held,
      mark,
    )
    const others = withoutUnconfirmed(kind, state.outbox, kept, held)
    const shown = addUnconfirmedCreates(kind, state.outbox, others, held)
    return withoutPendingDelete(
      kind,
      applyQueuedChanges(kind, shown, state.outbox, now),
      state.pendingDelete,
    )
  }

  function listNotes(state: StoreState, read: Note[]) {
    const ids = new Set(read.map(({id}) => id))
    const typed = state.notes.filter(({id}) => !ids.has(id) && hasQueuedNoteText(state.outbox, id))
    return mergeWithHeld<Note>(
      'note',
      state,
      preserveCachedSharedNotes([...read, ...typed], state.notes),
      state.notes,
      protectCachedCallNoteContent,
    )
  }

  const listWorkspaces = (state: StoreState, read: Workspace[]) =>
    reuseEqualRecords<Workspace>(
      state.workspaces,
      mergeWithHeld<Workspace>(
        'workspace',
        state,
        preserveCachedWorkspaceMembers(uniqueById(read), state.workspaces),
        state.workspaces,
      ),
    )

  const listed: ListMerger = {
    // The occurrences come first: one that has a record of its own beats the generated one.
    tasks: (state, read, occurrences = null) =>
      reduceTasks(
        state.tasks,
        filterLocallyDeletedTaskSeries(
          // In the store's form the tree need not be built anew.
          nestSubtasks(
            mergeWithHeld<Task>(
              'task',
              state,
              withGenerated(
                occurrences ?? state.tasks.filter(isGeneratedTaskOccurrence),
                read,
                getTaskIdentity,
                mergeTasksWithOccurrences,
              ),
              state.tasks,
            ),
          ),
          state.localSeriesTombstones,
        ),
      ),
    events: (state, read, occurrences = null) =>
      reduceEvents(
        state.events,
        filterLocallyDeletedEventSeries(
          mergeWithHeld<CalendarEvent>(
            'event',
            state,
            withGenerated(
              occurrences ?? state.events.filter(isGeneratedEventOccurrence),
              read,
              getEventIdentity,
              mergeEventsWithOccurrences,
            ),
            state.events,
          ),
          state.localSeriesTombstones,
        ),
      ),
    all: (state, read) => ({
      ...(read.tasks && {tasks: listed.tasks(state, read.tasks, read.taskOccurrences)}),
      ...(read.notes && {notes: listNotes(state, read.notes)}),
      ...(read.events && {events: listed.events(state, read.events, read.eventOccurrences)}),
      ...(read.workspaces && {workspaces: listWorkspaces(state, read.workspaces)}),
    }),
    todayOverview(state, overview) {
      if (
        !isRecord(overview) ||
        state.outbox.length > 0 ||
        core.writeTracker.getPosition() !== mark
      ) {
        return null
      }
      const complete = mapOverviewEvents(
        mapOverviewTasks(overview as unknown as TodayOverview, list =>
          coerceRecords<Task>('task', list),
        ),
        list => coerceRecords<CalendarEvent>('event', list),
      )
      const known = new Map<string, Task | CalendarEvent>()
      for (const record of [...state.tasks, ...state.events]) known.set(record.id, record)
      // A row of the day is the same record as in the lists.
      const asHeld = <Item extends Task | CalendarEvent>(records: Item[]) =>
        records.map(record => (known.get(record.id) as Item | undefined) ?? record)
      return mapOverviewEvents(
        mapOverviewTasks(
          canonicalizeTodayOverviewTasks(
            filterLocallyDeletedSeriesFromOverview(
              filterPendingOverview(complete, state.pendingDelete),
              state.localSeriesTombstones,
            ),
          ),
          asHeld,
        ),
        asHeld,
      )
    },
  }
  return listed
}
