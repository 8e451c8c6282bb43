/** Helpers for all operations: the scene, random choices and selections of records. */
import type {CalendarEvent, RecordKind, Task} from '@/data/types'
import {DAY_MS} from '@/i18n/units'
import {type Device, flatten, SHARED_NOTE} from './device'
import type {ConsistencyChecker} from './consistencyChecker'

export const SECOND_MS = 1000

export type Random = () => number

export interface Scene {
  device: Device
  random: Random
  checker: ConsistencyChecker
}

/** Returns a short description for the log. */
export type Operation = (scene: Scene) => Promise<string>

export const pickRandom = <Item>(items: readonly Item[], random: Random): Item | undefined =>
  items[Math.floor(random() * items.length)]

/** Picks an operation according to the given weights. */
export function pickWeighted(shares: readonly (readonly [number, Operation])[], random: Random) {
  let left = random() * shares.reduce((sum, [share]) => sum + share, 0)
  for (const [share, operation] of shares) {
    left -= share
    if (left < 0) return operation
  }
  return shares[0]![1]
}

export const isNonRecurring = (record: Task | CalendarEvent) =>
  !record.seriesId && !record.isVirtual
export const getEditableTasks = ({data, mayEdit}: Device) =>
  flatten(data.tasks).filter(task => isNonRecurring(task) && mayEdit(task))
export const getEditableEvents = ({data, mayEdit}: Device) =>
  data.events.filter(event => isNonRecurring(event) && mayEdit(event))
/** ID of a personal note that is open in the editor on both devices. */
export const OPEN_NOTE = '00000000-0000-4000-8000-000000000002'
/** Excludes the notes that are only changed in the editor. */
export const getEditableNotes = ({data, mayEdit}: Device) =>
  data.notes.filter(note => note.id !== SHARED_NOTE && note.id !== OPEN_NOTE && mayEdit(note))
export const getEditableWorkspaces = ({data, mayEdit}: Device) =>
  data.workspaces.filter(({id}) => mayEdit({id, workspaceId: id}))

export const pickWorkspaceId = ({device, random}: Scene, share = 0.4) =>
  random() < share ? pickRandom(getEditableWorkspaces(device), random)?.id : undefined

export function rememberOpenedRecord(device: Device, kind: RecordKind, id: string) {
  device.opened = [...device.opened.slice(-9), {kind, id}]
}

export async function addSubtask({device, checker}: Scene, parent: Task) {
  const title = checker.newValue('subtask')
  const task = await device.data.createSubtask(parent.id, {title})
  checker.recordChange(device.name, task.id, {title})
  rememberOpenedRecord(device, 'task', task.id)
  return `creates ${title} below ${parent.title}`
}

/** Returns a unique future time. */
export const createUniqueFutureTime = ({checker}: Scene) =>
  new Date(checker.now() + DAY_MS + 1000 * Number(checker.newValue('').trim())).toISOString()
