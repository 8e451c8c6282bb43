/**
 * Remembers which writes of this device the service has confirmed, which changes of others it has
 * announced, and when. A list that the service read before such a change doesn't know it, and must not
 * take it back.
 */
import {removeFromTaskTree} from './removal'
import {findTaskInTree} from '../model/taskTree'
import type {RecordKind, Task} from '../types'

export interface WriteTracker {
  /** Note this before asking the service for a list. */
  getPosition: () => number
  /** The service has carried out a write of this device. */
  confirmWrite: (kind: RecordKind, id: string, serverUpdatedAt: string | null | undefined) => void
  confirmDelete: (kind: RecordKind, id: string) => void
  /** The service has told of a write that was made elsewhere. */
  trackRemoteWrite: (kind: RecordKind, id: string, serverUpdatedAt: string | null) => void
  trackRemoteDelete: (kind: RecordKind, id: string) => void
  /** The service's time of the newest version that came from here. */
  versionOf: (kind: RecordKind, id: string) => string | null
  /** Whether a copy with that time is older than one that is known here. */
  isOutdated: (kind: RecordKind, id: string, serverUpdatedAt: unknown) => boolean
  /** Whether the newest write of this device after the mark was a delete, as far as is known. */
  isDeletedHereSince: (kind: RecordKind, id: string, mark: number) => boolean
  /** Whether anybody has deleted it after the mark, as far as is known. */
  isDeletedSince: (kind: RecordKind, id: string, mark: number) => boolean
  /** The list read since `mark`, with the records changed meanwhile as this device holds them. */
  preserveNewerRecords: <
    Item extends {id: string; updatedAt?: string | null; seriesId?: string | null},
  >(
    kind: RecordKind,
    read: Item[],
    held: readonly Item[],
    mark: number,
  ) => Item[]
}

/** What is known of one record. Moments are counted, since clocks differ. */
interface Knowledge {
  changedAt: number
  isGone: boolean
  /** The newest `updatedAt` that the service has sent. */
  newest: string | null
  ownVersion: string | null
  /** Zero unless this device's newest write was a delete. */
  deletedHereAt: number
}

const NOTHING: Knowledge = {
  changedAt: 0,
  isGone: false,
  newest: null,
  ownVersion: null,
  deletedHereAt: 0,
}

/**
 * Compares two `updatedAt`. The service may send whole seconds in one place and milliseconds in another, and
 * then only the seconds are comparable. False when one of them is missing.
 */
function isOlder(one: unknown, other: unknown): boolean {
  if (typeof one !== 'string' || typeof other !== 'string') return false
  const unit = [one, other].every(text => /\.\d/.test(text)) ? 1 : 1000
  return Math.floor(Date.parse(one) / unit) < Math.floor(Date.parse(other) / unit)
}

export function createWriteTracker(): WriteTracker {
  let count = 0
  const known = {
    task: new Map<string, Knowledge>(),
    note: new Map<string, Knowledge>(),
    event: new Map<string, Knowledge>(),
    workspace: new Map<string, Knowledge>(),
  }
  const get = (kind: RecordKind, id: string) => known[kind].get(id) ?? NOTHING

  function remember(kind: RecordKind, id: string, change: Partial<Knowledge>) {
    count += 1
    known[kind].set(id, {...get(kind, id), changedAt: count, ...change})
  }
  const newestWith = (kind: RecordKind, id: string, serverUpdatedAt: unknown) => {
    const {newest} = get(kind, id)
    if (typeof serverUpdatedAt !== 'string') return newest
    return newest === null || isOlder(newest, serverUpdatedAt) ? serverUpdatedAt : newest
  }

  return {
    getPosition: () => count,
    versionOf: (kind, id) => get(kind, id).ownVersion,
    isOutdated: (kind, id, serverUpdatedAt) => isOlder(serverUpdatedAt, get(kind, id).newest),
    isDeletedHereSince: (kind, id, mark) => get(kind, id).deletedHereAt > mark,
    isDeletedSince(kind, id, mark) {
      const {isGone, changedAt} = get(kind, id)
      return isGone && changedAt > mark
    },
    trackRemoteWrite: (kind, id, serverUpdatedAt) =>
      remember(kind, id, {isGone: false, newest: newestWith(kind, id, serverUpdatedAt)}),
    trackRemoteDelete: (kind, id) => remember(kind, id, {isGone: true}),
    confirmWrite: (kind, id, serverUpdatedAt) =>
      remember(kind, id, {
        isGone: false,
        newest: newestWith(kind, id, serverUpdatedAt),
        ownVersion: serverUpdatedAt || get(kind, id).ownVersion,
        deletedHereAt: 0,
      }),
    confirmDelete: (kind, id) => remember(kind, id, {isGone: true, deletedHereAt: count + 1}),
    preserveNewerRecords(kind, list, held, mark) {
      const changed = new Set<string>()
      for (const [id, {changedAt}] of known[kind]) if (changedAt > mark) changed.add(id)
      if (changed.size === 0) return list
      // Which records the occurrences of a deleted series have by now, this device may not know.
      const read = list.filter(({seriesId}) => !seriesId || !changed.has(seriesId))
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
        if (isOlder(get(kind, id).newest, theirs?.updatedAt)) changed.delete(id)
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
}
