/**
 * Remembers which writes of this device the service has confirmed, which changes of others it has
 * announced, and when. A list that the service read before such a change doesn't know it, and must not
 * take it back.
 */
import {removeFromTaskTree} from '../model/removal'
import {findTaskInTree} from '../model/taskTree'
import type {RecordKind, Task} from '../types'

export interface ConfirmedWrites {
  /** Note this before asking the service for a list. */
  mark: () => number
  /** A delete has no time. */
  add: (kind: RecordKind, id: string, serverUpdatedAt?: string | null) => void
  /** The same for a change that was made elsewhere; only a delete goes without the last argument. */
  learn: (kind: RecordKind, id: string, serverUpdatedAt?: string | null) => void
  /** The service's time of the newest version that came from here. */
  versionOf: (kind: RecordKind, id: string) => string | null
  /** Whether a copy with that time is older than one that is known here. */
  isOutdated: (kind: RecordKind, id: string, serverUpdatedAt: unknown) => boolean
  /** Whether the newest write of this device after the mark was a delete, as far as is known. */
  isDeletedSince: (kind: RecordKind, id: string, mark: number) => boolean
  /** Whether anybody has deleted it after the mark, as far as is known. */
  isGoneSince: (kind: RecordKind, id: string, mark: number) => boolean
  /** The list read since `mark`, with the records changed meanwhile as this device holds them. */
  keep: <Item extends {id: string; updatedAt?: string | null}>(
    kind: RecordKind,
    read: Item[],
    held: readonly Item[],
    mark: number,
  ) => Item[]
}

const timeOf = (value: unknown) => (typeof value === 'string' ? Date.parse(value) : Number.NaN)

export function createConfirmedWrites(): ConfirmedWrites {
  let count = 0
  const changes = {
    task: new Map<string, number>(),
    note: new Map<string, number>(),
    event: new Map<string, number>(),
    workspace: new Map<string, number>(),
  }
  const versions = new Map<string, string>()
  const newest = new Map<string, number>()
  const deletes = new Map<string, number>()
  const gone = new Map<string, number>()

  const confirmed: ConfirmedWrites = {
    mark: () => count,
    versionOf: (kind, id) => versions.get(`${kind}:${id}`) ?? null,
    isOutdated: (kind, id, serverUpdatedAt) =>
      timeOf(serverUpdatedAt) < (newest.get(`${kind}:${id}`) ?? Number.NaN),
    isDeletedSince: (kind, id, mark) => (deletes.get(`${kind}:${id}`) ?? 0) > mark,
    isGoneSince: (kind, id, mark) => (gone.get(`${kind}:${id}`) ?? 0) > mark,
    add(kind, id, serverUpdatedAt) {
      const key = `${kind}:${id}`
      confirmed.learn(kind, id, serverUpdatedAt ?? undefined)
      if (serverUpdatedAt) versions.set(key, serverUpdatedAt)
      if (serverUpdatedAt) deletes.delete(key)
      else deletes.set(key, count)
    },
    learn(kind, id, serverUpdatedAt) {
      const key = `${kind}:${id}`
      const time = timeOf(serverUpdatedAt)
      if (time > (newest.get(key) ?? -Infinity)) newest.set(key, time)
      count += 1
      changes[kind].set(id, count)
      if (serverUpdatedAt === undefined) gone.set(key, count)
      else gone.delete(key)
    },
    keep(kind, read, held, mark) {
      const changed = new Set<string>()
      for (const [id, at] of changes[kind]) if (at > mark) changed.add(id)
      if (changed.size === 0) return read
      const isTask = kind === 'task'
      const find = (list: readonly unknown[], id: string) =>
        isTask
          ? findTaskInTree(list as Task[], id)
          : (list as {id: string}[]).find(item => item.id === id)
      const gone: string[] = []
      const kept: {id: string; subtasks?: Task[]}[] = []
      for (const id of changed) {
        const mine = find(held, id)
        if (!mine) {
          gone.push(id)
          continue
        }
        // Somebody may have changed it again before the service read the list.
        const theirs = find(read, id) as {updatedAt?: string | null} | undefined
        const known = newest.get(`${kind}:${id}`)
        if (theirs && known !== undefined && timeOf(theirs.updatedAt) > known) changed.delete(id)
        // Subtasks stay as read: they have entries of their own, here or in the list.
        else
          kept.push(
            isTask ? {...mine, subtasks: (theirs as Task | undefined)?.subtasks ?? []} : mine,
          )
      }
      if (!isTask) return [...read.filter(({id}) => !changed.has(id)), ...(kept as typeof read)]
      // Of two entries with one id the later wins once the list is a tree.
      const left = removeFromTaskTree(read as unknown[] as Task[], gone)
      return [...left, ...kept] as unknown[] as typeof read
    },
  }
  return confirmed
}
