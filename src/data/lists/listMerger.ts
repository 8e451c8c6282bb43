/** Merges fetched lists with local changes. */
import {dataCopy} from '../copy'
import {reuseEqualRecords, uniqueById} from '../model/lists'
import {preserveCachedSharedNotes, protectCachedCallNoteContent} from '../model/noteProtection'
import {coerceRecord} from '../store/coerceRecords'
import {withoutPendingDelete} from '../store/removal'
import {withSynced} from '../model/syncState'
import {nestSubtasks} from '../model/taskTree'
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
  filterLocallyDeletedTaskSeries,
} from '../recurrence/tombstones'
import type {StoreCore, StoreState} from '../store/core'
import type {ListMerger, SnapshotApplier} from '../store/moduleInterfaces'
import type {
  CalendarEvent,
  Note,
  OutboxItem,
  RecordKind,
  RecurringRule,
  SyncedRecord,
  Task,
  Workspace,
} from '../types'
import {reuseStoredRecords} from './reuseStoredRecords'

/** Keeps the cached members of workspaces whose response omits the field. Null means that there are none. */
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

/** True for an occurrence that is generated from the recurrence rule and has no record of its own. */
export const isGeneratedTaskOccurrence = (task: Task): boolean =>
  task.isVirtual !== false && isTaskSeriesOccurrence(task)
export const isGeneratedEventOccurrence = (event: CalendarEvent): boolean =>
  event.isVirtual !== false && isEventSeriesOccurrence(event)

/** Replaces the generated occurrences. Returns the stored records and the new generated ones separately. */
export function replaceGenerated<Item extends {id: string; subtasks?: unknown}>(
  current: readonly Item[],
  fetched: readonly Item[],
  isGenerated: (item: Item) => boolean,
): [stored: Item[], generated: Item[]] {
  const preserved = current.filter(item => !isGenerated(item))
  const byId = new Map(preserved.map(item => [item.id, item]))
  const stored = fetched
    .filter(item => !isGenerated(item))
    // The list of occurrences omits subtasks.
    .map(item => {
      const subtasks = byId.get(item.id)?.subtasks
      return subtasks ? {...item, subtasks} : item
    })
  return [[...preserved, ...stored], fetched.filter(isGenerated)]
}

/** Two records of the same kind that share none of these values are different records. */
const IDENTIFYING_FIELDS = ['title', 'name', 'description', 'goal', 'location'] as const

/**
 * Returns whether a fetched record may be the result of a create that was sent but not confirmed, or an
 * occurrence of such a series. It would be shown twice, once with the local and once with the service's ID.
 * Another user may have edited it, so one matching field is enough.
 */
export const matchesUnconfirmedCreate = (
  outbox: readonly OutboxItem[],
  kind: RecordKind,
  record: object,
  current: readonly {id: string}[],
): boolean => {
  const rule = kind === 'task' || kind === 'event' ? getTaskRecurringValue(record) : null
  const isSameRule = ({payload = {}}: OutboxItem) => {
    const {recurrence} = (payload.seriesPayload ?? {}) as {recurrence?: RecurringRule}
    return rule?.rrule === recurrence?.rrule && rule?.dtstart === recurrence?.dtstart
  }
  const hasMatchingField = ({localId, payload}: OutboxItem) => {
    const localFields = {...payload, ...current.find(({id}) => id === localId)} as Record<
      string,
      unknown
    >
    const fetched = record as Record<string, unknown>
    return IDENTIFYING_FIELDS.some(
      field =>
        localFields[field] &&
        (localFields[field] === fetched[field] || payload?.[field] === fetched[field]),
    )
  }
  return outbox.some(
    item =>
      isCreateWithRemoteId(item) &&
      item.wasSent &&
      (rule
        ? item.kind === `${kind}Series` && isSameRule(item)
        : item.kind === kind && hasMatchingField(item)),
  )
}

/** Adds the generated occurrences, except those that have a stored record. */
function withGenerated<Item extends Task | CalendarEvent>(
  generated: readonly Item[],
  fetched: readonly Item[],
  getIdentity: (item: Item) => string,
  merge: (generated: readonly Item[], fetched: readonly Item[]) => Item[],
): Item[] {
  const storedKeys = new Set(
    fetched.filter(({seriesId, series}) => seriesId || series).map(getIdentity),
  )
  return storedKeys.size > 0 && generated.some(item => storedKeys.has(getIdentity(item)))
    ? merge(generated, fetched)
    : [...generated, ...fetched]
}

/**
 * Adds records with an unconfirmed create from the store, since the outbox doesn't contain all of their
 * fields.
 */
function addUnconfirmedCreates<Item extends SyncedRecord & {subtasks?: Item[]}>(
  kind: RecordKind,
  outbox: readonly OutboxItem[],
  fetched: Item[],
  current: readonly Item[],
): Item[] {
  const createdIds = new Set<string>()
  for (const item of outbox) {
    if (item.kind === kind && item.operation === 'create') createdIds.add(item.localId)
  }
  if (createdIds.size === 0) return fetched
  for (const {id} of fetched) createdIds.delete(id)
  const missing = current.filter(({id}) => createdIds.has(id))
  const unconfirmed = missing.map(item => (item.subtasks ? {...item, subtasks: []} : item))
  // Workspaces are sorted newest first.
  return kind === 'workspace' ? [...unconfirmed, ...fetched] : [...fetched, ...unconfirmed]
}

/** Creates a merger for one fetch. `position` is the write tracker's position before the request. */
export function createListMerger(
  core: StoreCore,
  position: number,
  deferRecord: SnapshotApplier['deferRecord'],
): ListMerger {
  function withoutUnconfirmed<Item extends SyncedRecord>(
    kind: RecordKind,
    outbox: readonly OutboxItem[],
    fetched: Item[],
    current: readonly Item[],
  ): Item[] {
    if (!outbox.some(item => item.wasSent && isCreateWithRemoteId(item))) return fetched
    const known = new Set(current.map(({id}) => id))
    return fetched.filter(record => {
      if (known.has(record.id) || !matchesUnconfirmedCreate(outbox, kind, record, current))
        return true
      // Generated occurrences needn't be deferred: they are generated again once the series is confirmed.
      const isGenerated = (record as Partial<Task>).isVirtual
      if (!isGenerated) deferRecord(kind, record)
      return false
    })
  }

  function mergeWithCurrent<Item extends SyncedRecord & {subtasks?: Item[]}>(
    kind: RecordKind,
    state: StoreState,
    fetched: Item[],
    current: Item[],
    /** Preserves fields of the current record that the new one may lack. */
    protect = (_current: Item | undefined, record: Item) => record,
  ): Item[] {
    const now = core.nowIso()
    // Read only once, because each access looks up the language.
    const {synced: message} = dataCopy.sync
    const prepareRecord = (item: Item, old?: Item) => {
      const record: Item = withSynced(coerceRecord(kind, item), now, message)
      return kind === 'task' && !record.subtasks ? {...record, subtasks: []} : protect(old, record)
    }
    const preserved = core.writeTracker.preserveNewerRecords(
      kind,
      reuseStoredRecords(fetched, current, prepareRecord),
      current,
      position,
    )
    const others = withoutUnconfirmed(kind, state.outbox, preserved, current)
    const shown = addUnconfirmedCreates(kind, state.outbox, others, current)
    return withoutPendingDelete(
      kind,
      applyQueuedChanges(kind, shown, state.outbox, now),
      state.pendingDelete,
    )
  }

  function listNotes(state: StoreState, fetched: Note[]) {
    const ids = new Set(fetched.map(({id}) => id))
    const typed = state.notes.filter(({id}) => !ids.has(id) && hasQueuedNoteText(state.outbox, id))
    return mergeWithCurrent<Note>(
      'note',
      state,
      preserveCachedSharedNotes([...fetched, ...typed], state.notes),
      state.notes,
      protectCachedCallNoteContent,
    )
  }

  const listWorkspaces = (state: StoreState, fetched: Workspace[]) =>
    reuseEqualRecords<Workspace>(
      state.workspaces,
      mergeWithCurrent<Workspace>(
        'workspace',
        state,
        preserveCachedWorkspaceMembers(uniqueById(fetched), state.workspaces),
        state.workspaces,
      ),
    )

  const merger: ListMerger = {
    // Generated occurrences come first, so that stored ones replace them.
    tasks: (state, fetched, occurrences = null) =>
      filterLocallyDeletedTaskSeries(
        // A nested list is the store's format, which avoids rebuilding the tree.
        nestSubtasks(
          mergeWithCurrent<Task>(
            'task',
            state,
            withGenerated(
              occurrences ?? state.tasks.filter(isGeneratedTaskOccurrence),
              fetched,
              getTaskIdentity,
              mergeTasksWithOccurrences,
            ),
            state.tasks,
          ),
        ),
        state.localSeriesTombstones,
      ),
    events: (state, fetched, occurrences = null) =>
      filterLocallyDeletedEventSeries(
        mergeWithCurrent<CalendarEvent>(
          'event',
          state,
          withGenerated(
            occurrences ?? state.events.filter(isGeneratedEventOccurrence),
            fetched,
            getEventIdentity,
            mergeEventsWithOccurrences,
          ),
          state.events,
        ),
        state.localSeriesTombstones,
      ),
    all: (state, fetched) => ({
      ...(fetched.tasks && {tasks: merger.tasks(state, fetched.tasks, fetched.taskOccurrences)}),
      ...(fetched.notes && {notes: listNotes(state, fetched.notes)}),
      ...(fetched.events && {
        events: merger.events(state, fetched.events, fetched.eventOccurrences),
      }),
      ...(fetched.workspaces && {workspaces: listWorkspaces(state, fetched.workspaces)}),
    }),
  }
  return merger
}
