import {protectCachedCallNoteContent} from '../model/noteProtection'
import {findRecordWorkspace, workspaceIdOf} from '../model/recordWorkspace'
import {canonicalizeTaskHierarchy, findTaskInTree, replaceTaskInTaskTree} from '../model/taskTree'
import {normalizeEventRecurrenceMetadata} from '../recurrence/rules'
import {isLocallyDeletedEventSeries, isLocallyDeletedTaskSeries} from '../recurrence/tombstones'
import type {StoreCore} from '../store/core'
import type {ApplyRemoteRecord} from '../store/moduleInterfaces'
import {replaceWorkspaceInLists} from '../store/records'
import {isPendingDelete} from '../store/removal'
import type {
  CalendarEvent,
  Note,
  OutboxItem,
  RecordKind,
  SyncedRecord,
  Task,
  Workspace,
} from '../types'
import {applyQueuedChangesToRecord} from '../outbox/applyQueuedChanges'
import {getOutboxWithout, remapWorkspaceReferencesInOutbox} from '../outbox/queue'

/** Creates a function that applies the service's response to a create or update to the store's records. */
export function createWriteResultApplier(core: StoreCore, showRecord: ApplyRemoteRecord) {
  /**
   * Applies the record's other queued changes. Returns undefined if the user has deleted the record, even if that can
   * still be undone.
   */
  function withQueued<Item extends SyncedRecord>(
    kind: RecordKind,
    item: OutboxItem,
    record: Item,
  ): Item | undefined {
    const {pendingDelete} = core.get()
    if (pendingDelete?.kind === kind && pendingDelete.entityId === item.localId) return undefined
    return applyQueuedChangesToRecord(
      kind,
      record,
      getOutboxWithout(core.get(), item),
      core.nowIso(),
    )
  }

  function findAssignee(task: Task, cached: Task | undefined) {
    if (cached?.assignee) return cached.assignee
    const workspaceId = workspaceIdOf(task) ?? workspaceIdOf(cached)
    const workspace = findRecordWorkspace({workspaceId}, core.get().workspaces)
    return workspace?.members?.find(({userId}) => userId === task.assigneeId)?.user ?? null
  }

  /** Returns the response with later local changes applied; null if the task has been deleted meanwhile. */
  function composeTaskWithLaterChanges(item: OutboxItem, reply: Task): Task | null {
    const task = withQueued('task', item, {...reply, id: item.localId})
    if (!task) return null
    const cached = findTaskInTree(core.get().tasks, item.localId)
    return {
      ...task,
      ...(task.assigneeId !== reply.assigneeId && {assignee: findAssignee(task, cached)}),
      ...(task.workspaceId !== reply.workspaceId && {workspace: cached?.workspace ?? null}),
    }
  }

  function applyTask(item: OutboxItem, reply: Task) {
    const composed = composeTaskWithLaterChanges(item, reply)
    if (!composed || isLocallyDeletedTaskSeries(composed, core.get().localSeriesTombstones)) return
    core.update(({tasks}) => {
      const existing = findTaskInTree(tasks, item.localId)
      // The response doesn't include unconfirmed subtasks.
      const task = {...composed, subtasks: existing?.subtasks ?? composed.subtasks}
      // A subtask deleted with its parent must not reappear alone.
      const hasMissingParent = task.parentId && !findTaskInTree(tasks, task.parentId)
      return {
        tasks: existing
          ? replaceTaskInTaskTree(tasks, item.localId, task)
          : hasMissingParent
            ? tasks
            : canonicalizeTaskHierarchy([...tasks, task]),
      }
    })
  }

  function applyCreatedNote(item: OutboxItem, reply: Note) {
    const current = withQueued('note', item, reply)
    if (!current) return
    core.update(({notes}) => ({
      notes: [...notes.filter(({id}) => id !== item.localId), current],
    }))
  }

  function applyUpdatedNote(item: OutboxItem, reply: Note) {
    // The response can contain another device's newer text, which an undo must restore, too. But it must not restore a
    // note that another device has deleted since.
    if (isPendingDelete(core.get().pendingDelete, 'note', {id: item.localId})) {
      if (!core.writeTracker.isDeletedSince('note', item.localId, 0))
        showRecord('note', item.localId, reply)
      return
    }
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
    const local = core.get().events.find(({id}) => id === item.localId)
    const changed = withQueued('event', item, {...local, ...event, id: item.localId})
    if (changed && !isLocallyDeletedEventSeries(event, core.get().localSeriesTombstones)) {
      const current = {...changed, id: event.id}
      core.update(({events}) => ({
        events: [...events.filter(({id}) => id !== item.localId && id !== event.id), current],
      }))
    }
    if (event.id !== item.localId) replaceEventId(item.localId, event.id)
  }

  /** Replaces the event's local ID in queued changes and notes. */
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
    const event = normalizeEventRecurrenceMetadata({...reply, id: item.localId})
    const current = withQueued('event', item, event)
    if (!current || isLocallyDeletedEventSeries(event, core.get().localSeriesTombstones)) return
    core.update(({events}) => ({
      events: events.map(one => (one.id === item.localId ? {...one, ...current} : one)),
    }))
  }

  function applyUpdatedWorkspace(item: OutboxItem, reply: Workspace) {
    core.update(({workspaces}) => ({
      workspaces: workspaces.map(one =>
        one.id === item.localId
          ? (withQueued('workspace', item, {...one, ...reply, id: one.id}) ?? one)
          : one,
      ),
    }))
  }

  function applyCreatedWorkspace(item: OutboxItem, reply: Workspace) {
    const temporaryId = item.localId
    core.ids.add(temporaryId, reply.id)
    const local = core.get().workspaces.find(({id}) => id === temporaryId)
    const changed = withQueued('workspace', item, {...local, ...reply, id: temporaryId})
    core.update(state => {
      const {workspaces, outbox, pendingDelete} = state
      const queue = remapWorkspaceReferencesInOutbox(outbox, temporaryId, reply.id).map(queued =>
        queued.kind === 'workspace' && queued.localId === temporaryId && queued.id !== item.id
          ? {...queued, localId: reply.id}
          : queued,
      )
      const others = workspaces.filter(({id}) => id !== temporaryId && id !== reply.id)
      return {
        workspaces: changed ? [...others, {...changed, id: reply.id}] : others,
        ...replaceWorkspaceInLists(state, temporaryId, reply),
        outbox: queue,
        pendingDelete:
          pendingDelete?.kind === 'workspace' && pendingDelete.entityId === temporaryId
            ? {...pendingDelete, entityId: reply.id}
            : pendingDelete,
      }
    })
  }

  return (item: OutboxItem, reply: unknown) => {
    const isCreate = item.operation === 'create'
    if (item.kind === 'task') applyTask(item, reply as Task)
    if (item.kind === 'note') (isCreate ? applyCreatedNote : applyUpdatedNote)(item, reply as Note)
    if (item.kind === 'event')
      (isCreate ? applyCreatedEvent : applyUpdatedEvent)(item, reply as CalendarEvent)
    if (item.kind === 'workspace')
      (isCreate ? applyCreatedWorkspace : applyUpdatedWorkspace)(item, reply as Workspace)
  }
}
