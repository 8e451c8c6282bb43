/**
 * Remembers which writes of this device the service has confirmed, and when. A list that the service
 * read before it took a write doesn't know that write, and must not take it back.
 */
import {removeFromTaskTree} from '../model/removal'
import {findTaskInTree} from '../model/taskTree'
import type {RecordKind, Task} from '../types'

export interface ConfirmedWrites {
  /** Note this before asking the service for a list. */
  mark: () => number
  add: (kind: RecordKind, id: string, serverUpdatedAt?: string | null) => void
  /** The service's time of the newest version that came from here. */
  versionOf: (kind: RecordKind, id: string) => string | null
  /** The list read since `mark`, with the records written meanwhile as this device holds them. */
  keep: <Item extends {id: string}>(
    kind: RecordKind,
    read: Item[],
    held: readonly Item[],
    mark: number,
  ) => Item[]
}

export function createConfirmedWrites(): ConfirmedWrites {
  let count = 0
  const writes = {
    task: new Map<string, number>(),
    note: new Map<string, number>(),
    event: new Map<string, number>(),
    workspace: new Map<string, number>(),
  }
  const versions = new Map<string, string>()
  return {
    mark: () => count,
    versionOf: (kind, id) => versions.get(`${kind}:${id}`) ?? null,
    add(kind, id, serverUpdatedAt) {
      if (serverUpdatedAt) versions.set(`${kind}:${id}`, serverUpdatedAt)
      count += 1
      // Written anew at the end, so that the newest writes can be read from behind.
      writes[kind].delete(id)
      writes[kind].set(id, count)
    },
    keep(kind, read, held, mark) {
      const ids = [...writes[kind]].filter(([, at]) => at > mark).map(([id]) => id)
      if (ids.length === 0) return read
      if (kind === 'task') return keepTasks(read, held, ids)
      const written = new Set(ids)
      return [...read.filter(({id}) => !written.has(id)), ...held.filter(({id}) => written.has(id))]
    },
  }
}

function keepTasks<Item extends {id: string}>(
  read: Item[],
  held: readonly Item[],
  ids: readonly string[],
): Item[] {
  const tree = held as readonly unknown[] as Task[]
  let tasks = read as unknown[] as Task[]
  const present = ids.map(id => findTaskInTree(tree, id)).filter(task => task !== undefined)
  const gone = ids.filter(id => !findTaskInTree(tree, id))
  tasks = removeFromTaskTree(tasks, gone)
  // A later entry of the same id wins when the list is made a tree again; the subtasks stay as read.
  return [...tasks, ...present.map(task => ({...task, subtasks: []}))] as unknown[] as Item[]
}
