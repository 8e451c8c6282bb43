/** The operations that simulated users perform. */
import type {CalendarEvent, Note, RecordKind, Task, Workspace} from '@/data/types'
import {type Device, flatten, GUESTS_PROJECT, SHARED_PROJECT} from './device'
import {type ConsistencyChecker, getRecordName, type Values} from './consistencyChecker'
import {changeSeries, createSeries} from './repeating'
import {
  addSubtask,
  pickWeighted,
  createUniqueFutureTime,
  isNonRecurring,
  type Operation,
  getEditableEvents,
  getEditableTasks,
  getEditableNotes,
  getEditableWorkspaces,
  pickRandom,
  type Random,
  rememberOpenedRecord,
  type Scene,
  pickWorkspaceId,
} from './scene'

// Creating

const createTask: Operation = async scene => {
  const {device, checker} = scene
  const title = checker.newValue('task')
  // The create has to finish before the change is recorded, because the checker gets the new title
  // under the task's ID, which is known only from the result.
  const task = (await device.data.createTask({title, workspaceId: pickWorkspaceId(scene)})) as Task
  checker.recordChange(device.name, task.id, {title})
  rememberOpenedRecord(device, 'task', task.id)
  return `creates ${title}`
}

const createSubtask: Operation = async scene => {
  const parent = pickRandom(getEditableTasks(scene.device), scene.random)
  // Without an editable parent, a plain task is created instead, so the operation still adds a
  // record on an empty device.
  return parent ? addSubtask(scene, parent) : createTask(scene)
}

const createNote: Operation = async scene => {
  const {device, checker, random} = scene
  const fields = {title: checker.newValue('note'), text: checker.newValue('text')}
  const event = random() < 0.3 ? pickRandom(getEditableEvents(device), random) : undefined
  const note = await device.data.createNote({
    ...fields,
    workspaceId: pickWorkspaceId(scene),
    ...(event && {eventId: event.id}),
  })
  checker.recordChange(device.name, note.id, fields)
  rememberOpenedRecord(device, 'note', note.id)
  return `creates ${fields.title}`
}

const createEvent: Operation = async scene => {
  const {device, checker} = scene
  const fields = {title: checker.newValue('event'), location: checker.newValue('place')}
  // The checker knows the event by this label rather than by its ID. That is why the change can be
  // recorded before the event exists, while tasks and notes must be created first.
  const description = checker.newValue('label')
  checker.recordChange(device.name, description, fields)
  const event = await device.data.createEvent({
    ...fields,
    description,
    date: new Date(checker.now()).toISOString(),
    start: '10:00',
    end: '11:00',
    workspaceId: pickWorkspaceId(scene),
  })
  rememberOpenedRecord(device, 'event', event.id)
  return `creates ${fields.title}`
}

const createWorkspace: Operation = async ({device, checker}) => {
  const fields = {name: checker.newValue('project'), icon: checker.newValue('icon')}
  // `goal` plays the part that the description has for events: a unique label under which the
  // checker tracks the workspace, even after it is renamed.
  const goal = checker.newValue('label')
  checker.recordChange(device.name, goal, fields)
  const workspace = await device.data.createWorkspace({...fields, goal})
  rememberOpenedRecord(device, 'workspace', workspace.id)
  return `creates ${fields.name}`
}

const CREATES = [
  [35, createTask],
  [20, createSubtask],
  [20, createNote],
  [15, createEvent],
  [10, createWorkspace],
] as const

// Changing

/**
 * Picks a record to edit. Sometimes returns the local ID, like a screen that was opened when the record was
 * new.
 */
function pickRecord<Item extends {id: string}>(
  {device, random}: Scene,
  kind: RecordKind,
  records: readonly Item[],
): [id: string, record: Item] | undefined {
  const open = pickRandom(
    device.opened.filter(one => one.kind === kind),
    random,
  )
  // `find` gets the remembered ID, which may still be the local one, and returns the current
  // record. If nothing of this kind was opened, no random number is drawn here.
  const shown = open && random() < 0.3 ? device.find(kind, open.id) : undefined
  // The record must still be among those the caller allows, so one that was deleted or became
  // read-only is not edited. The remembered ID is returned instead of `shown.id`, since editing
  // through an outdated ID is the case to be tested.
  if (shown && records.some(({id}) => id === shown.id)) return [open!.id, shown as unknown as Item]
  const record = pickRandom(records, random)
  // Returns undefined for an empty list. The edit operations then create a record of their kind
  // instead.
  return record && [record.id, record]
}

const editTask: Operation = async scene => {
  const {device, checker, random} = scene
  const found = pickRecord(scene, 'task', getEditableTasks(device))
  if (!found) return createTask(scene)
  const [id, task] = found
  // One draw selects the edit: below 0.15 a move, to 0.2 a priority, to 0.25 reminders, to 0.55 a
  // title, to 0.65 a description, to 0.75 a time, and above that the completion. For example, 0.6
  // writes a new description. The first three return early and aren't recorded with the checker.
  const what = random()
  if (what < 0.15) {
    const workspaceId = pickWorkspaceId(scene, 0.7) ?? null
    await device.data.updateTask({id, workspaceId})
    return `moves ${task.title} to ${workspaceId}`
  }
  if (what < 0.2) {
    const priority = pickRandom(['none', 'low', 'high'] as const, random) as Task['priority']
    await device.data.updateTask({id, priority})
    return `gives ${task.title} the priority ${priority}`
  }
  if (what < 0.25) {
    const known = task.reminders ?? []
    // Toggles the reminder of kind 'after' and keeps the others. With one other reminder and one
    // 'after', the lengths are 1 and 2, so just the other one is saved; with no 'after' they are
    // equal and one is added.
    const others = known.filter(({kind}) => kind !== 'after')
    const reminders =
      others.length < known.length
        ? others
        : [...others, {kind: 'after' as const, remindAt: createUniqueFutureTime(scene)}]
    await device.data.updateTask({id, reminders})
    return `sets ${reminders.length} reminders of ${task.title}`
  }
  const change =
    what < 0.55
      ? {title: checker.newValue('task')}
      : what < 0.65
        ? {description: checker.newValue('words')}
        : what < 0.75
          ? {scheduledAt: createUniqueFutureTime(scene), scheduledHasTime: true}
          : {completedAt: task.completedAt ? null : new Date(checker.now()).toISOString()}
  // `scheduledHasTime` is removed only from the values given to the checker. The update below
  // still sends it together with the time.
  const {scheduledHasTime: _, ...written} = change as Values
  // The name comes from the record, not from `id`, because `pickRecord` may have returned a local
  // ID.
  checker.recordChange(device.name, getRecordName('task', task as unknown as Values), written)
  await device.data.updateTask({id, ...change})
  return `changes ${task.title} to ${JSON.stringify(change)}`
}

const editNote: Operation = async scene => {
  const {device, checker, random} = scene
  const found = pickRecord(scene, 'note', getEditableNotes(device))
  if (!found) return createNote(scene)
  const [id, note] = found
  const what = random()
  if (what < 0.2) {
    await device.data.updateNote({id, pinned: !note.pinned})
    return `pins ${note.title}`
  }
  const change = what < 0.7 ? {text: checker.newValue('text')} : {title: checker.newValue('note')}
  // Uses `note.id` for the checker but `id` for the update: the latter may be the local ID of a
  // note that has a new one by now.
  checker.recordChange(device.name, note.id, change)
  await device.data.updateNote({id, ...change})
  return `changes ${note.title} to ${JSON.stringify(change)}`
}

const editEvent: Operation = async scene => {
  const {device, checker, random} = scene
  const found = pickRecord(scene, 'event', getEditableEvents(device))
  if (!found) return createEvent(scene)
  const [id, event] = found
  const change =
    random() < 0.6 ? {title: checker.newValue('event')} : {location: checker.newValue('place')}
  checker.recordChange(device.name, getRecordName('event', event as unknown as Values), change)
  await device.data.updateEvent({id, ...change})
  return `changes ${event.title} to ${JSON.stringify(change)}`
}

const editWorkspace: Operation = async scene => {
  const {device, checker, random} = scene
  const found = pickRecord(scene, 'workspace', getEditableWorkspaces(device))
  if (!found) return createWorkspace(scene)
  const [id, workspace] = found
  const change =
    random() < 0.6 ? {name: checker.newValue('project')} : {icon: checker.newValue('icon')}
  checker.recordChange(
    device.name,
    getRecordName('workspace', workspace as unknown as Values),
    change,
  )
  await device.data.updateWorkspace({id, ...change})
  return `changes ${workspace.name} to ${JSON.stringify(change)}`
}

const EDITS = [
  [45, editTask],
  [30, editNote],
  [15, editEvent],
  [10, editWorkspace],
] as const

// Deleting

async function deleteTask({device}: Scene, task: Task) {
  const below = flatten(task.subtasks ?? [], task.id)
  // The subtasks are recorded as deleted along with their task, each with its parent. For a task T
  // with direct subtasks A and B, the list is T, A, B and the map holds A → T and B → T. This
  // happens before the delete starts, so it is on record if a request goes out while the delete is
  // awaited.
  device.recordDelete(
    [task.id, ...below.map(({id}) => id)],
    new Map(below.map(({id, parentId}) => [id, parentId!])),
  )
  await device.data.deleteTask(task.id)
  return `deletes ${task.title}`
}

const deleteSomething: Operation = async scene => {
  const {device, random} = scene
  const {data} = device
  const kind = chooseRecordKind(random)
  if (kind === 'task') {
    const task = pickRandom(getEditableTasks(device), random)
    return task ? deleteTask(scene, task) : 'finds nothing to delete'
  }
  // The shared projects are left out because other scenarios depend on them:
  // `changeSubtaskAndDeleteTask` looks up its workspace by the goal `SHARED_PROJECT` and can do
  // nothing without it.
  const records: Record<
    Exclude<RecordKind, 'task'>,
    readonly (Note | CalendarEvent | Workspace)[]
  > = {
    note: getEditableNotes(device),
    event: getEditableEvents(device),
    workspace: getEditableWorkspaces(device).filter(
      ({goal}) => goal !== SHARED_PROJECT && goal !== GUESTS_PROJECT,
    ),
  }
  const record = pickRandom(records[kind], random)
  if (!record) return 'finds nothing to delete'
  const name = getRecordName(kind, record as unknown as Values)
  device.recordDelete([name])
  if (kind === 'note') await data.deleteNote(record.id)
  if (kind === 'event') await data.deleteEvent(record.id)
  if (kind === 'workspace') await data.deleteWorkspace(record.id)
  return `deletes ${name}`
}

function chooseRecordKind(random: Random): RecordKind {
  // Gives tasks 50%, notes 25%, events 17% and workspaces 8%. For example, 0.8 is past 0.75 but
  // below 0.92, so it selects an event.
  const at = random()
  return at < 0.5 ? 'task' : at < 0.75 ? 'note' : at < 0.92 ? 'event' : 'workspace'
}

// Using the app

const switchApp: Operation = async ({device, random}) => {
  const isLeaving = random() < 0.4
  device.setAppState(isLeaving ? 'background' : 'active')
  return isLeaving ? 'leaves the app' : 'returns to the app'
}

const refresh: Operation = async ({device, random}) => {
  const what = pickRandom(['refreshAll', 'refreshTasks', 'refreshEvents'] as const, random)!
  // Not awaited, so that the fetch can overlap with the operations that follow.
  void device.data[what]()
  return what
}

/**
 * Requires an open conflict whose note exists on the device; the assertions don't check this. The
 * checker has to accept the note's older values before the local version is kept, as they may be
 * written over newer ones.
 */
export function keepLocalVersion(device: Device, checker: ConsistencyChecker) {
  const {core} = device
  const {entityId} = core.get().conflict!
  checker.allowOldValues(device.find('note', entityId)!)
  void device.modules.conflict.keepLocalVersion()
}

/** Discards the local version for a remote one that may have been fetched a while ago. */
function discardLocalVersion({name, core}: Device, checker: ConsistencyChecker) {
  // Callers must make sure that the remote version is loaded. `resolveConflict` does so by
  // returning early while `remote` is empty.
  const {entityId, remote} = core.get().conflict!
  checker.recordDiscard(name, entityId)
  checker.allowOldValues(remote!)
}

export function takeRemoteVersion(device: Device, checker: ConsistencyChecker) {
  discardLocalVersion(device, checker)
  device.modules.conflict.takeRemoteVersion()
}

/** Opens a note's conflict, or resolves it once both versions are loaded. */
const resolveConflict: Operation = async scene => {
  // Resolving takes several runs of this operation. One run opens a conflict from the outbox, and
  // a later one closes it, loads the remote version again or settles it. With no conflict at all,
  // the run becomes a refresh.
  const {device, checker, random} = scene
  const {core, data} = device
  const {conflict, outbox} = core.get()
  if (!conflict) {
    const item = outbox.find(one => one.conflict)
    if (!item) return refresh(scene)
    data.openSyncConflict('note', item.localId)
    return `opens the conflict of ${item.localId}`
  }
  const {entityId, remote} = conflict
  // The same draw is compared at each step. With 0.6, a conflict without a remote version is
  // loaded again, while a loaded one takes the remote version. Once loaded, 20% close it, 30% keep
  // the local version, 25% take the remote one and 25% save a copy.
  const choice = random()
  if (choice < 0.2) {
    device.modules.conflict.closeSyncConflict()
    return `closes the conflict of ${entityId} without resolving it`
  }
  if (!remote) {
    device.modules.conflict.retrySyncConflictLoad()
    return 'loads the remote version again'
  }
  if (choice < 0.5) {
    keepLocalVersion(device, checker)
    return `keeps the local version of ${entityId}`
  }
  if (choice < 0.75) {
    takeRemoteVersion(device, checker)
    return `takes the remote version of ${entityId}`
  }
  // For the original note, saving a copy has the same effect on the checker as taking the remote
  // version: its local changes are given up.
  discardLocalVersion(device, checker)
  const before = new Set(data.notes.map(({id}) => id))
  await device.modules.conflict.saveLocalCopy()
  // `saveLocalCopy` isn't asked for the new ID; the copy is the note whose ID wasn't there before.
  // Its title and text are then recorded as changes of a new record, because the discard above
  // covers only the original.
  const copy = device.data.notes.find(({id}) => !before.has(id))
  if (copy) checker.recordChange(device.name, copy.id, {title: copy.title, text: copy.text})
  return `saves the local version of ${entityId} as ${copy?.id}`
}

/**
 * The weights add up to 100. The first two entries draw again from their own table, so creating a
 * task has a share of 30% × 35%, or 10.5%, plus the edits that find no task.
 */
const OPERATIONS = [
  [30, (scene: Scene) => pickWeighted(CREATES, scene.random)(scene)],
  [45, (scene: Scene) => pickWeighted(EDITS, scene.random)(scene)],
  [10, deleteSomething],
  [5, (scene: Scene) => (scene.random() < 0.4 ? createSeries : changeSeries)(scene)],
  [4, switchApp],
  [3, refresh],
  [3, resolveConflict],
] as const

export const runRandomOperation: Operation = scene => {
  const {conflict} = scene.device.core.get()
  // The conflict sheet covers all other screens.
  const isConflictOpen = conflict && scene.device.find(conflict.kind, conflict.entityId)
  // A conflict whose record is no longer on the device doesn't count as open, so the other
  // operations stay available.
  return isConflictOpen ? resolveConflict(scene) : pickWeighted(OPERATIONS, scene.random)(scene)
}

// Situations that rarely occur by chance

/** Edits the same note on both devices before they sync. */
export async function changeSameNote(
  devices: readonly Device[],
  random: Random,
  checker: ConsistencyChecker,
) {
  const [one, other] = devices
  // The note must be editable on both devices under the same ID, otherwise one of the two updates
  // would have no counterpart.
  const note = pickRandom(
    getEditableNotes(one!).filter(({id}) => getEditableNotes(other!).some(note => note.id === id)),
    random,
  )
  if (!note) return 'have no note in common'
  for (const device of devices) {
    // Each device writes its own new text, so the checker can tell which of the two edits
    // survived.
    const text = checker.newValue('text')
    checker.recordChange(device.name, note.id, {text})
    await device.data.updateNote({id: note.id, text})
  }
  return `change ${note.title} on both devices`
}

/** Renames a task with the `data` of a browser tab that was already left. */
export async function renameWithStaleData(
  {name}: Device,
  data: Device['data'],
  checker: ConsistencyChecker,
) {
  const task = data.tasks.find(one => isNonRecurring(one) && !one.workspaceId)
  if (!task) return 'finds nothing to change'
  const change = {title: checker.newValue('task')}
  try {
    await data.updateTask({id: task.id, ...change})
  } catch {
    return 'lacks permission to edit'
  }
  // Recorded only after the update succeeded. If it came first, a rename that was refused would
  // leave the checker with a change that was never made.
  checker.recordChange(name, task.id, change)
  return `changes ${task.title} to ${change.title}`
}

/**
 * Builds a chain of records that refer to each other: the task and the note need the workspace,
 * the subtask needs the task, and the note also needs the event. The observer reports a request
 * that refers to a record the service hasn't announced yet, so this tests the order and the IDs in
 * which the outbox is sent later.
 */
export async function createProjectOffline(
  device: Device,
  random: Random,
  checker: ConsistencyChecker,
) {
  const scene = {device, random, checker}
  await createWorkspace(scene)
  // `createWorkspace` returns only a text, so the ID is read from the last opened record. This
  // must happen before another create adds its own entry; the event's ID is read the same way
  // below.
  const workspaceId = device.opened.at(-1)!.id
  // With this scene, each random draw gives 0.1, so `createSeries` makes the same choices whatever
  // the seed is.
  const inside: Scene = {...scene, random: () => 0.1}
  const title = checker.newValue('task')
  const task = (await device.data.createTask({title, workspaceId})) as Task
  checker.recordChange(device.name, task.id, {title})
  const below = checker.newValue('subtask')
  const subtask = await device.data.createSubtask(task.id, {title: below})
  checker.recordChange(device.name, subtask.id, {title: below})
  await createEvent(scene)
  const eventId = device.opened.at(-1)!.id
  const fields = {title: checker.newValue('note'), text: checker.newValue('text')}
  const note = await device.data.createNote({...fields, workspaceId, eventId})
  checker.recordChange(device.name, note.id, fields)
  await createSeries(inside)
  return `creates a project with ${title}`
}

/** Flushes the outbox while a delete can still be undone. The caller then undoes it. */
export async function changeAndDelete(device: Device, random: Random, checker: ConsistencyChecker) {
  const note = pickRandom(getEditableNotes(device), random)
  if (!note) return 'finds nothing to delete'
  const title = checker.newValue('note')
  checker.recordChange(device.name, note.id, {title})
  await device.data.updateNote({id: note.id, title})
  // The device may have learned meanwhile that the user is only a viewer.
  const current = device.find('note', note.id)
  if (!current || !device.mayEdit(current as unknown as Note)) return `renames ${note.title}`
  await device.data.deleteNote(note.id)
  device.recordDelete([note.id])
  device.setAppState('active')
  return `renames ${note.title} to ${title} and deletes it`
}

/**
 * In the shared project, changes a subtask and then deletes its task. Creates both first if the project has
 * no task with a subtask.
 */
export async function changeSubtaskAndDeleteTask(
  device: Device,
  random: Random,
  checker: ConsistencyChecker,
) {
  const scene = {device, random, checker}
  const workspaceId = device.data.workspaces.find(({goal}) => goal === SHARED_PROJECT)?.id
  // Without a shared project, `workspaceId` is undefined and this filter would match tasks that
  // have no workspace. The check below returns before such a task is used.
  const tasks = getEditableTasks(device).filter(task => task.workspaceId === workspaceId)
  const task = tasks.find(({subtasks}) => subtasks?.length)
  if (!workspaceId || !device.mayEdit({id: workspaceId, workspaceId}))
    return 'lacks permission to edit'
  // This run only prepares the task and its subtask. Changing and deleting them is left to a later
  // call, which then finds them.
  if (!task) {
    const title = checker.newValue('task')
    const parent = (await device.data.createTask({title, workspaceId})) as Task
    checker.recordChange(device.name, parent.id, {title})
    return addSubtask(scene, parent)
  }
  const [subtask] = task.subtasks!
  const title = checker.newValue('subtask')
  checker.recordChange(device.name, subtask!.id, {title})
  // The subtask's change is made before its task is deleted, so both can be waiting in the outbox
  // together. `deleteTask` then records the subtask as deleted too.
  await device.data.updateTask({id: subtask!.id, title})
  return `changes ${subtask!.title} to ${title} and ${await deleteTask(scene, task)}`
}

/** Makes many changes offline. */
export async function makeManyChanges(
  device: Device,
  random: Random,
  checker: ConsistencyChecker,
  count: number,
) {
  const scene = {device, random, checker}
  for (let done = 0; done < count; done += 1) {
    // Both tables add up to 100, so creates and edits are equally likely here, unlike the 30 to 45
    // of `OPERATIONS`. Each change is awaited, so later ones can build on records created earlier
    // in the loop.
    await pickWeighted([...CREATES, ...EDITS], random)(scene)
  }
  return `makes ${count} changes`
}
