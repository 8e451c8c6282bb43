import {canonicalizeNoteCollection} from '../model/lists'
import {protectCachedCallNoteContent} from '../model/noteProtection'
import {
  mapOverviewEvents,
  mapOverviewTasks,
  mergeTaskIntoOverview,
  rebuildTodayOverview,
  restoreEventToOverview,
} from '../model/overview'
import {canonicalizeTaskHierarchy, findTaskInTree, replaceTaskInTaskTree} from '../model/taskTree'
import {
  retagLocalEventSeriesOccurrences,
  retagLocalTaskSeriesOccurrences,
} from '../recurrence/localOccurrences'
import {
  isEventSeriesOccurrence,
  isTaskSeriesOccurrence,
  isValidRecurring,
  normalizeEventRecurrenceMetadata,
  normalizeTaskRecurrenceMetadata,
} from '../recurrence/rules'
import {isLocallyDeletedEventSeries, isLocallyDeletedTaskSeries} from '../recurrence/tombstones'
import {eventsBeyond} from '../sync/listed'
import type {StoreCore} from '../store/core'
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
import {applyOutboxToEntities, getUuidOutboxProjectionPayload} from './project'
import {
  getOutboxStatus,
  isSameRecord,
  isSeriesKind,
  remapWorkspaceReferencesInOutbox,
  type Outbox,
} from './queue'
import {
  isEventSeriesSyncResult,
  isTaskSeriesSyncResult,
  type CreatedSeries,
  type EventSeriesSyncResult,
  type TaskSeriesSyncResult,
} from './send'
import type {Refresh} from '../sync/refresh'

/** Folds the service's confirmed answers into the store's records. */
export interface WriteResults {
  applyCreateResult: (item: OutboxItem, result: unknown) => void
  applyUpdateResult: (item: OutboxItem, reply: unknown) => void
  /** The task to store: the reply under the changes made since, or nothing when it was deleted. */
  composeTaskWithLaterChanges: (item: OutboxItem, reply: Task) => Task | null
}

const belongsTo = (
  record: {workspaceId?: string | null; workspace?: Workspace | null},
  workspaceId: string,
) => record.workspaceId === workspaceId || record.workspace?.id === workspaceId

/** The rule as the service confirmed it, with the queued one where the service is silent. */
const confirmedRule = (series: CreatedSeries, queued: RecurringRule): RecurringRule => ({
  rrule: series.rrule || queued.rrule,
  dtstart: series.dtstart || queued.dtstart,
  timezone: series.timezone || queued.timezone,
  exDates: series.exDates ?? queued.exDates ?? [],
})

function queuedRule(item: OutboxItem): RecurringRule | null {
  const series = item.payload?.seriesPayload as {recurrence?: unknown} | undefined
  return isValidRecurring(series?.recurrence) ? series.recurrence : null
}

interface WriteResultNeeds extends Pick<Refresh, 'refreshRecurringOccurrences'> {
  outbox: Outbox
}

export function createWriteResults(
  core: StoreCore,
  {outbox, refreshRecurringOccurrences}: WriteResultNeeds,
): WriteResults {
  const today = () => new Date(core.now())
  const queueWithout = (item: OutboxItem) => core.get().outbox.filter(({id}) => id !== item.id)
  /** The record under its other changes, which still wait; nothing when one of them deletes it. */
  const withQueued = <Item extends SyncedRecord>(
    kind: RecordKind,
    item: OutboxItem,
    record: Item,
  ): Item | undefined =>
    applyOutboxToEntities(
      kind,
      [record],
      queueWithout(item).filter(other => isSameRecord(other, {kind, localId: record.id})),
      core.nowIso(),
    )[0]
  /** Deleted here since, for good or still with a chance to undo. */
  const isDeleted = ({kind, localId}: OutboxItem, laterItems: readonly OutboxItem[]) => {
    const pending = core.get().pendingDelete
    return (
      (pending?.kind === kind && pending.entityId === localId) ||
      laterItems.some(({operation}) => operation === 'delete')
    )
  }

  function findAssignee(task: Task, cached: Task | undefined) {
    if (cached?.assignee) return cached.assignee
    const workspaceId =
      task.workspaceId ?? task.workspace?.id ?? cached?.workspaceId ?? cached?.workspace?.id
    const workspace = core.get().workspaces.find(({id}) => id === workspaceId)
    return workspace?.members?.find(({userId}) => userId === task.assigneeId)?.user ?? null
  }

  const results: WriteResults = {
    composeTaskWithLaterChanges(item, reply) {
      const laterItems = outbox.getLaterOutboxItems(item)
      if (isDeleted(item, laterItems)) return null
      const last = laterItems.at(-1)
      if (!last) return core.withSynced({...reply, id: item.localId})

      const patch = Object.assign({}, ...laterItems.map(getUuidOutboxProjectionPayload)) as object
      const cached = findTaskInTree(core.get().tasks, item.localId)
      const task: Task = {...reply, ...patch, id: item.localId}
      if ('assigneeId' in patch) task.assignee = findAssignee(task, cached)
      if ('workspaceId' in patch) task.workspace = cached?.workspace ?? null
      return core.withLocalSync(
        normalizeTaskRecurrenceMetadata(task),
        getOutboxStatus(last),
        last.error,
      )
    },

    applyCreateResult(item, result) {
      if (isTaskSeriesSyncResult(result)) return applyTaskSeries(item, result)
      if (isEventSeriesSyncResult(result)) return applyEventSeries(item, result)
      if (item.kind === 'task') applyTask(item, result as Task)
      if (item.kind === 'note') applyCreatedNote(item, result as Note)
      if (item.kind === 'event') applyCreatedEvent(item, result as CalendarEvent)
      if (item.kind === 'workspace') applyCreatedWorkspace(item, result as Workspace)
    },

    applyUpdateResult(item, reply) {
      if (item.kind === 'task') applyTask(item, reply as Task)
      if (item.kind === 'note') applyUpdatedNote(item, reply as Note)
      if (item.kind === 'event') applyUpdatedEvent(item, reply as CalendarEvent)
      if (item.kind === 'workspace') {
        core.update(({workspaces}) => ({
          workspaces: workspaces.map(one =>
            one.id === item.localId
              ? (withQueued('workspace', item, {...one, ...(reply as Workspace), id: one.id}) ??
                one)
              : one,
          ),
        }))
      }
    },
  }

  function applyTask(item: OutboxItem, reply: Task) {
    const composed = results.composeTaskWithLaterChanges(item, reply)
    if (!composed || isLocallyDeletedTaskSeries(composed, core.get().localSeriesTombstones)) return
    core.update(({tasks, todayOverview}) => {
      const held = findTaskInTree(tasks, item.localId)
      // The reply says nothing of subtasks that wait here for their own turn.
      const task = {...composed, subtasks: held?.subtasks ?? composed.subtasks}
      // A subtask that went with its parent must not come back without it.
      const isAlone = task.parentId && !findTaskInTree(tasks, task.parentId)
      return {
        tasks: held
          ? replaceTaskInTaskTree(tasks, item.localId, task)
          : isAlone
            ? tasks
            : canonicalizeTaskHierarchy([...tasks, task]),
        todayOverview: mergeTaskIntoOverview(todayOverview, task, today()),
      }
    })
  }

  function applyCreatedNote(item: OutboxItem, reply: Note) {
    if (isDeleted(item, outbox.getLaterOutboxItems(item))) return
    const current = withQueued('note', item, reply)
    core.update(({notes}) => ({
      notes: [...notes.filter(({id}) => id !== item.localId), ...(current ? [current] : [])],
    }))
  }

  function applyUpdatedNote(item: OutboxItem, reply: Note) {
    core.update(({notes}) => ({
      notes: notes.map(note => {
        if (note.id !== item.localId) return note
        const confirmed = protectCachedCallNoteContent(note, {...note, ...reply, id: note.id})
        return withQueued('note', item, confirmed) ?? note
      }),
    }))
  }

  function applyCreatedEvent(item: OutboxItem, reply: CalendarEvent) {
    const event = normalizeEventRecurrenceMetadata(reply)
    const laterItems = outbox.getLaterOutboxItems(item)
    const isGone =
      isDeleted(item, laterItems) ||
      isLocallyDeletedEventSeries(event, core.get().localSeriesTombstones)
    if (!isGone) {
      core.update(({events, todayOverview}) => {
        const local = events.find(({id}) => id === item.localId)
        const [changed] = applyOutboxToEntities(
          'event',
          [{...local, ...event, id: item.localId}],
          laterItems,
          core.nowIso(),
        )
        const current = {...changed!, id: event.id}
        return {
          events: [...events.filter(({id}) => id !== item.localId && id !== event.id), current],
          todayOverview: restoreEventToOverview(
            mapOverviewEvents(todayOverview, list => list.filter(({id}) => id !== item.localId)),
            current,
            today(),
          ),
        }
      })
    }
    if (event.id !== item.localId) replaceEventId(item.localId, event.id)
  }

  /** Whatever named the event by its temporary id names the new one: its changes and its notes. */
  function replaceEventId(oldId: string, newId: string) {
    core.ids.add(oldId, newId)
    core.update(({outbox, notes, pendingDelete}) => ({
      outbox: outbox.map(queued => {
        if (queued.kind === 'event' && queued.localId === oldId) return {...queued, localId: newId}
        return queued.kind === 'note' && queued.payload?.eventId === oldId
          ? {...queued, payload: {...queued.payload, eventId: newId}}
          : queued
      }),
      notes: notes.map(note => (note.eventId === oldId ? {...note, eventId: newId} : note)),
      pendingDelete:
        pendingDelete?.kind === 'event' && pendingDelete.entityId === oldId
          ? {...pendingDelete, entityId: newId}
          : pendingDelete,
    }))
  }

  function applyUpdatedEvent(item: OutboxItem, reply: CalendarEvent) {
    const laterItems = outbox.getLaterOutboxItems(item)
    const event = normalizeEventRecurrenceMetadata({...reply, id: item.localId})
    if (
      isDeleted(item, laterItems) ||
      isLocallyDeletedEventSeries(event, core.get().localSeriesTombstones)
    ) {
      return
    }
    const [current] = applyOutboxToEntities('event', [event], laterItems, core.nowIso())
    if (!current) return
    core.update(({events, todayOverview}) => ({
      events: events.map(one => (one.id === item.localId ? {...one, ...current} : one)),
      todayOverview: restoreEventToOverview(todayOverview, current, today()),
    }))
  }

  function applyCreatedWorkspace(item: OutboxItem, reply: Workspace) {
    const temporaryId = item.localId
    core.ids.add(temporaryId, reply.id)
    const move = <Item extends {workspaceId?: string | null; workspace?: Workspace | null}>(
      record: Item,
    ): Item =>
      belongsTo(record, temporaryId)
        ? {...record, workspaceId: reply.id, ...(record.workspace && {workspace: reply})}
        : record
    const moveTasks = (tasks: Task[]): Task[] =>
      tasks.map(task => {
        const moved = move(task)
        const subtasks = task.subtasks && moveTasks(task.subtasks)
        return subtasks?.some((one, at) => one !== task.subtasks![at])
          ? {...moved, subtasks}
          : moved
      })

    const isGone = isDeleted(item, outbox.getLaterOutboxItems(item))
    core.update(({workspaces, tasks, notes, events, outbox, todayOverview, pendingDelete}) => {
      const queue = remapWorkspaceReferencesInOutbox(outbox, temporaryId, reply.id).map(queued =>
        queued.kind === 'workspace' && queued.localId === temporaryId && queued.id !== item.id
          ? {...queued, localId: reply.id}
          : queued,
      )
      const local = workspaces.find(({id}) => id === temporaryId)
      const others = workspaces.filter(({id}) => id !== temporaryId && id !== reply.id)
      return {
        workspaces: isGone
          ? others
          : [
              ...others,
              ...applyOutboxToEntities(
                'workspace',
                [{...local, ...reply}],
                queue.filter(
                  queued =>
                    queued.id !== item.id &&
                    isSameRecord(queued, {kind: 'workspace', localId: reply.id}),
                ),
                core.nowIso(),
              ),
            ],
        tasks: moveTasks(tasks),
        notes: canonicalizeNoteCollection(notes.map(move)),
        events: events.map(move),
        todayOverview: mapOverviewEvents(mapOverviewTasks(todayOverview, moveTasks), list =>
          list.map(move),
        ),
        outbox: queue,
        pendingDelete:
          pendingDelete?.kind === 'workspace' && pendingDelete.entityId === temporaryId
            ? {...pendingDelete, entityId: reply.id}
            : pendingDelete,
      }
    })
  }

  /** Queued deletes of a series that was still being created follow it to its new id. */
  function replaceSeriesId(item: OutboxItem, seriesId: string | undefined) {
    if (!seriesId || !isSeriesKind(item.kind)) return
    core.ids.add(item.localId, seriesId)
    core.update(({outbox}) => ({
      outbox: outbox.map(queued =>
        queued.kind === item.kind && queued.localId === item.localId && queued.id !== item.id
          ? {...queued, localId: seriesId}
          : queued,
      ),
    }))
  }

  /**
   * Newer occurrences came while the new series couldn't be told from others with its rule, and left
   * all of those out.
   */
  const readOccurrencesAgain = () => void refreshRecurringOccurrences()

  /**
   * The lists as the service has them now. One that couldn't be read, or was read again meanwhile, stays
   * as this device holds it, with the occurrences made here moved over to the confirmed series.
   */
  function applyTaskSeries(
    item: OutboxItem,
    {series, reading: {listed, isNewest, isOvertaken}, tasks, occurrences}: TaskSeriesSyncResult,
  ) {
    const rule = queuedRule(item)
    if (!rule) return
    replaceSeriesId(item, series.id)
    const isWhole = occurrences !== null && isNewest('taskOccurrences')
    core.update(state => {
      const others = state.tasks.filter(({seriesId}) => seriesId !== item.localId)
      const made = retagLocalTaskSeriesOccurrences(
        state.tasks,
        item.localId,
        series.id!,
        confirmedRule(series, rule),
      )
      const kept = listed.tasks(
        {...state, outbox: queueWithout(item)},
        tasks && !isOvertaken() && isNewest('tasks')
          ? tasks
          : others.filter(task => !isTaskSeriesOccurrence(task)),
        isWhole ? occurrences : [...made, ...others.filter(isTaskSeriesOccurrence)],
      )
      return {tasks: kept, todayOverview: rebuildTodayOverview(state, {tasks: kept}, today())}
    })
    if (!isWhole) readOccurrencesAgain()
  }

  function applyEventSeries(
    item: OutboxItem,
    {
      series,
      reading: {windows, listed, isNewest, isOvertaken},
      events,
      occurrences,
    }: EventSeriesSyncResult,
  ) {
    const rule = queuedRule(item)
    if (!rule) return
    replaceSeriesId(item, series.id)
    const isWhole = occurrences !== null && isNewest('eventOccurrences')
    core.update(state => {
      const others = state.events.filter(({seriesId}) => seriesId !== item.localId)
      const made = retagLocalEventSeriesOccurrences(
        state.events,
        item.localId,
        series.id!,
        confirmedRule(series, rule),
      )
      const kept = listed.events(
        {...state, outbox: queueWithout(item)},
        events && !isOvertaken() && isNewest('events')
          ? [...eventsBeyond(windows, others), ...events]
          : others.filter(event => !isEventSeriesOccurrence(event)),
        isWhole ? occurrences : [...made, ...others.filter(isEventSeriesOccurrence)],
      )
      return {events: kept, todayOverview: rebuildTodayOverview(state, {events: kept}, today())}
    })
    if (!isWhole) readOccurrencesAgain()
  }

  return results
}
