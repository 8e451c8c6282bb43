import type {DataOperations} from '../context'
import {dataCopy} from '../copy'
import {findRecordInLists, getRecordName, upsertRecordInLists} from '../store/records'
import {extractTextFromNoteContent, hasMeaningfulNoteContent} from '../model/noteContent'
import {moveSubtasks} from '../model/recordWorkspace'
import {canonicalizeTaskHierarchy, findTaskInTree} from '../model/taskTree'
import type {StoreCore, StoreState} from '../store/core'
import {fetchList} from '../lists/fetchLists'
import type {ApplyRemoteRecord} from '../store/moduleInterfaces'
import type {CalendarEvent, Note, OutboxItem, RecordKind, SyncedRecord, Task} from '../types'
import {
  isSameRecord,
  isSeriesKind,
  type Outbox,
  remapWorkspaceReferencesInOutbox,
} from '../outbox/queue'
import type {OutboxSender} from './send'
import {getReferences} from '../outbox/sendEligibility'

interface ParentReference {
  kind: 'workspace' | 'task'
  id: string
}

/** Returns the workspace and parent task to which the change adds its record. */
export function getParentReferences(state: StoreState, item: OutboxItem): ParentReference[] {
  const {workspaceId, parentId} = getReferences(state, item)
  return [
    {kind: 'workspace' as const, id: workspaceId},
    {kind: 'task' as const, id: parentId},
  ].filter((parent): parent is ParentReference => typeof parent.id === 'string' && parent.id !== '')
}

/** Returns whether the change sets the text of a note or the description of an event. */
const hasText = ({payload}: OutboxItem) =>
  Boolean(
    extractTextFromNoteContent(payload?.text) ||
    hasMeaningfulNoteContent(payload?.content) ||
    payload?.description,
  )

export interface RefusedChangeDependencies {
  outbox: Outbox
  sender: OutboxSender
  showRecord: ApplyRemoteRecord
  notes: Pick<DataOperations, 'createNoteFromCopy' | 'updateNote'>
}

/** Handles changes that the service permanently refuses, and informs the user. */
export function createRefusedChangeHandler(
  core: StoreCore,
  {outbox, sender, showRecord, notes}: RefusedChangeDependencies,
) {
  let refused: {localId: string; name: string; reason: string}[] = []

  /** IDs of the notes created from refused texts, by the ID of the original, which can still be open. */
  const copyIds = new Map<string, string>()

  /** Saves the text as a new note. What is typed next in the same original continues that note. */
  async function saveCopy(originalId: string, {title, text, content}: Partial<Note>) {
    const copy = core.get().notes.find(({id}) => id === copyIds.get(originalId))
    if (copy?.text && text?.startsWith(copy.text)) {
      await notes.updateNote({id: copy.id, text, content})
      return
    }
    const {id} = await notes.createNoteFromCopy({title, text, content})
    copyIds.set(originalId, id)
  }

  /**
   * Saves the refused text of a note or description of an event as a new note. Returns whether there was any. It
   * doesn't wait, so that the caller removes the refused change in the same step: a restart in between would create a
   * second copy.
   */
  function copyRefusedText(item: OutboxItem) {
    if (!hasText(item)) return false
    core.requireAuthenticated()
    // A later text includes the earlier ones.
    const last = core.get().outbox.findLast(other => isSameRecord(other, item) && hasText(other))
    if (last?.id === item.id) {
      const change: Partial<Note & CalendarEvent> = item.payload ?? {}
      const {title = item.recordName, text, content, description} = change
      void saveCopy(item.localId, {title, text: text ?? description ?? undefined, content})
    }
    return true
  }

  const explainRefusal = (reason: string, isCopied: boolean) =>
    isCopied ? dataCopy.errors.textSavedAsNewNote(reason) : reason

  /** Removes a record that was deleted remotely or is no longer shared, with its queued changes. */
  function forgetRecord(item: OutboxItem) {
    const {kind, localId} = item
    const queued = core.get().outbox.filter(other => isSameRecord(other, item))
    const isCopied = queued.map(copyRefusedText).includes(true)
    // The alert shouldn't also say that the record was only detached from its workspace.
    refused = refused.filter(other => other.localId !== localId)
    addRefusedChange(item, explainRefusal(dataCopy.errors.recordGone, isCopied))
    core.update(state => ({outbox: state.outbox.filter(other => !isSameRecord(other, item))}))
    if (!isSeriesKind(kind)) showRecord(kind, localId, null)
  }

  /** Keeps the record, but removes it from a workspace or parent that doesn't accept it. */
  function detachFromParent(
    item: OutboxItem,
    {kind, id: placeId}: ParentReference,
    reason: string,
  ) {
    if (kind === 'workspace') addRefusedChange(item, dataCopy.errors.keptOutsideProject(reason))
    const reference = kind === 'workspace' ? {workspaceId: null} : {parentId: null}
    const outside = {workspaceId: null, workspace: null}
    const detachRecord = (record: SyncedRecord) => ({
      ...record,
      ...(kind === 'workspace' ? outside : reference),
      ...(kind === 'workspace' &&
        item.kind === 'task' && {subtasks: moveSubtasks(record as Task, placeId, outside)}),
    })
    core.update(state => {
      const record = !isSeriesKind(item.kind) && findRecordInLists(state, item.kind, item.localId)
      return {
        ...(record && upsertRecordInLists(state, item.kind as RecordKind, detachRecord(record))),
        outbox: state.outbox.map(queued => {
          if (queued.id !== item.id) return queued
          return isSeriesKind(item.kind)
            ? remapWorkspaceReferencesInOutbox([queued], placeId, null)[0]!
            : {...queued, payload: {...queued.payload, ...reference}}
        }),
      }
    })
  }

  /** Returns the subtasks of all levels, parents first. The service's list can be flat or nested. */
  async function fetchSubtasks(taskId: string): Promise<Task[]> {
    const tasks = canonicalizeTaskHierarchy(await fetchList<Task>(core, '/tasks'))
    const flatten = (subtasks: readonly Task[] = []): Task[] =>
      subtasks.flatMap(task => [{...task, subtasks: []}, ...flatten(task.subtasks)])
    return flatten(findTaskInTree(tasks, taskId)?.subtasks)
  }

  /**
   * Replaces a permanently refused change by the service's version of the record, or removes the record if
   * the user can no longer see it.
   */
  async function replaceWithRemoteVersion(
    item: OutboxItem,
    reason: string,
    isCurrent: () => boolean,
  ) {
    const kind = item.kind as RecordKind
    const localRecord = findRecordInLists(core.get(), kind, item.localId)
    outbox.changeOutboxItem(item.id, {refusal: reason})
    const record = await sender.fetchRecord(kind, item.localId)
    if (!isCurrent()) return
    if (record === null) return forgetRecord(item)
    // The subtasks were deleted or moved together with the task.
    const includesSubtasks = item.operation === 'delete' || item.payload?.workspaceId !== undefined
    const subtasks = kind === 'task' && includesSubtasks ? await fetchSubtasks(item.localId) : []
    if (!isCurrent()) return
    const isCopied = copyRefusedText(item)
    outbox.removeOutboxItem(item.id)
    // The service can omit empty fields. Setting them to undefined removes the refused values.
    const refusedFields = Object.keys(item.payload ?? {}).map(field => [field, undefined])
    showRecord(kind, item.localId, {...Object.fromEntries(refusedFields), ...(record as object)})
    for (const subtask of subtasks) showRecord(kind, subtask.id, subtask)
    addRefusedChange(item, explainRefusal(reason, isCopied), localRecord ?? record)
  }

  const getNamedRecord = ({kind, localId, payload, recordName}: OutboxItem): unknown =>
    isSeriesKind(kind)
      ? payload?.seriesPayload
      : (findRecordInLists(core.get(), kind, localId) ?? {name: recordName, ...payload})

  /**
   * Adds a change to the next alert. `record` is the local version, because the user knows the record by its local
   * name.
   */
  function addRefusedChange(item: OutboxItem, reason: string, record = getNamedRecord(item)) {
    refused.push({localId: item.localId, name: getRecordName(record), reason})
  }

  /** Shows one alert for all changes refused during a flush. */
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
