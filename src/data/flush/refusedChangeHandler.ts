import {isRecord} from '@/auth/api/errors'
import {dataCopy} from '../copy'
import {findRecordInLists, getRecordName, removeRecord} from '../store/records'
import {moveSubtasks} from '../model/recordWorkspace'
import {canonicalizeTaskHierarchy, findTaskInTree, replaceTaskInTaskTree} from '../model/taskTree'
import type {StoreCore, StoreState} from '../store/core'
import {fetchList} from '../lists/fetchLists'
import type {ApplyRemoteRecord} from '../store/moduleInterfaces'
import type {OutboxItem, RecordKind, Task} from '../types'
import {
  isSameRecord,
  isSeriesKind,
  type Outbox,
  remapWorkspaceReferencesInOutbox,
} from '../outbox/queue'
import type {OutboxSender} from './send'
import {getReferences, type RecordReferences} from '../outbox/sendEligibility'

interface ParentReference {
  kind: 'workspace' | 'task'
  id: string
}

/** The project or the task that this change puts its record into. */
export function getParentReferences(state: StoreState, item: OutboxItem): ParentReference[] {
  const {workspaceId, parentId} = getReferences(state, item)
  const series = item.payload?.seriesPayload as RecordReferences | undefined
  return [
    {kind: 'workspace' as const, id: workspaceId ?? series?.workspaceId},
    {kind: 'task' as const, id: parentId},
  ].filter((place): place is ParentReference => typeof place.id === 'string' && place.id !== '')
}

interface RefusalNeeds {
  outbox: Outbox
  sender: OutboxSender
  showRecord: ApplyRemoteRecord
}

/** What becomes of a change that the service will never take, and how the user hears of it. */
export function createRefusedChangeHandler(
  core: StoreCore,
  {outbox, sender, showRecord}: RefusalNeeds,
) {
  let refused: {name: string; reason: string}[] = []

  /** Drops the changes of a record that was deleted elsewhere or is no longer shared. */
  function forgetRecord(item: OutboxItem) {
    const {kind, localId} = item
    addRefusedChange(namedBy(item), dataCopy.errors.recordGone)
    core.update(state => ({
      outbox: state.outbox.filter(other => !isSameRecord(other, {kind, localId})),
      ...(!isSeriesKind(kind) && removeRecord(state, kind, localId)),
    }))
  }

  /** The record is kept outside the place that can't take it. */
  function detachFromParent(item: OutboxItem, {kind, id: placeId}: ParentReference) {
    if (kind === 'workspace') addRefusedChange(namedBy(item), dataCopy.errors.leftProject)
    const reference = kind === 'workspace' ? {workspaceId: null} : {parentId: null}
    const outside = {workspaceId: null, workspace: null}
    const place = kind === 'workspace' ? outside : reference
    const leave = <Item extends {id: string}>(records: Item[]) =>
      records.map(record => (record.id === item.localId ? {...record, ...place} : record))
    core.update(({outbox, tasks, notes, events}) => {
      const task = item.kind === 'task' && findTaskInTree(tasks, item.localId)
      return {
        outbox: outbox.map(queued => {
          if (queued.id !== item.id) return queued
          if (isSeriesKind(item.kind)) {
            return remapWorkspaceReferencesInOutbox([queued], placeId, null)[0]!
          }
          return {...queued, payload: {...queued.payload, ...reference}}
        }),
        ...(task && {
          tasks: replaceTaskInTaskTree(tasks, task.id, {
            ...task,
            ...place,
            ...(kind === 'workspace' && {subtasks: moveSubtasks(task, placeId, outside)}),
          }),
        }),
        ...(item.kind === 'note' && {notes: leave(notes)}),
        ...(item.kind === 'event' && {events: leave(events)}),
      }
    })
  }

  /** Subtasks at every depth, each after its parent. The service may list tasks flat or nested. */
  async function fetchSubtasks(taskId: string): Promise<Task[]> {
    const tasks = canonicalizeTaskHierarchy(await fetchList<Task>(core, '/tasks'))
    const flatten = (subtasks: readonly Task[] = []): Task[] =>
      subtasks.flatMap(task => [{...task, subtasks: []}, ...flatten(task.subtasks)])
    return flatten(findTaskInTree(tasks, taskId)?.subtasks)
  }

  /**
   * The service won't take this change from this user, now or later. Its own version takes the change's
   * place, or nothing where the user may no longer see it.
   */
  async function replaceWithRemoteVersion(
    item: OutboxItem,
    reason: string,
    isCurrent: () => boolean,
  ) {
    const kind = item.kind as RecordKind
    const held = findRecordInLists(core.get(), kind, item.localId)
    outbox.changeOutboxItem(item.id, {refusal: reason})
    const record = await sender.fetchRecord(kind, item.localId)
    // They were deleted or moved here together with their task.
    const wentAlong = item.operation === 'delete' || item.payload?.workspaceId !== undefined
    const subtasks =
      record !== null && kind === 'task' && wentAlong ? await fetchSubtasks(item.localId) : []
    if (!isCurrent()) return
    outbox.removeOutboxItem(item.id)
    // A field that was empty there may be missing from the record, and would keep what was refused.
    const refusedFields = Object.keys(item.payload ?? {}).map(field => [field, undefined])
    showRecord(
      kind,
      item.localId,
      isRecord(record) ? {...Object.fromEntries(refusedFields), ...record} : record,
    )
    for (const subtask of subtasks) showRecord(kind, subtask.id, subtask)
    addRefusedChange(held ?? record, reason)
  }

  const namedBy = ({kind, localId, payload, recordName}: OutboxItem): unknown =>
    isSeriesKind(kind)
      ? payload?.seriesPayload
      : (findRecordInLists(core.get(), kind, localId) ?? {name: recordName, ...payload})

  /** The user looks for the name that he gave it, not for that of somebody else's version. */
  function addRefusedChange(record: unknown, reason: string) {
    refused.push({name: getRecordName(record), reason})
  }

  /** One message for all that was refused in one run. */
  function showRefusedChanges() {
    if (refused.length === 0) return
    const reasons = new Set(refused.map(({reason}) => reason))
    const lines = [...reasons].map(reason => {
      const names = new Set(refused.filter(one => one.reason === reason).map(({name}) => name))
      return dataCopy.errors.changeRefused([...names].filter(Boolean), reason)
    })
    refused = []
    core.deps.showAlert(dataCopy.errors.changeRefusedTitle, lines.join('\n'))
  }

  return {forgetRecord, detachFromParent, replaceWithRemoteVersion, showRefusedChanges}
}
