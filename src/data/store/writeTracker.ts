/**
 * Tracks which local writes the service has confirmed and which remote changes it has announced. A list that
 * the service read before such a change is outdated and must not revert it.
 */
import {removeFromTaskTree} from './removal'
import {findTaskInTree} from '../model/taskTree'
import type {RecordKind, Task} from '../types'

export interface WriteTracker {
  /**
   * The current position. Call it before requesting a list, to learn later which records have changed since.
   */
  getPosition: () => number
  /** Records that the service has confirmed a local write. */
  confirmWrite: (kind: RecordKind, id: string, serverUpdatedAt: string | null | undefined) => void
  confirmDelete: (kind: RecordKind, id: string) => void
  /** Records a remote write announced by the service. */
  trackRemoteWrite: (kind: RecordKind, id: string, serverUpdatedAt: string | null) => void
  trackRemoteDelete: (kind: RecordKind, id: string) => void
  /** The service's `updatedAt` of the last local write. */
  getOwnVersion: (kind: RecordKind, id: string) => string | null
  /** Returns whether a copy with this `updatedAt` is older than the newest known version. */
  isOutdated: (kind: RecordKind, id: string, serverUpdatedAt: unknown) => boolean
  /** Returns whether this device's last write after `position` was a delete. */
  isDeletedHereSince: (kind: RecordKind, id: string, position: number) => boolean
  /** Returns whether any device has deleted the record after `position`. */
  isDeletedSince: (kind: RecordKind, id: string, position: number) => boolean
  /** Returns the fetched list with the store's version of all records that have changed since `position`. */
  preserveNewerRecords: <
    Item extends {id: string; updatedAt?: string | null; seriesId?: string | null},
  >(
    kind: RecordKind,
    read: Item[],
    current: readonly Item[],
    position: number,
  ) => Item[]
}

/** What is known about one record. Changes are numbered, because the clocks of device and service differ. */
interface RecordHistory {
  changedAt: number
  isGone: boolean
  /** The newest `updatedAt` that the service has sent for the record. */
  newest: string | null
  ownVersion: string | null
  /** Position of this device's delete; 0 when its last write wasn't a delete. */
  deletedHereAt: number
}

const NO_HISTORY: RecordHistory = {
  changedAt: 0,
  isGone: false,
  newest: null,
  ownVersion: null,
  deletedHereAt: 0,
}

/**
 * Compares two `updatedAt`. Some responses contain milliseconds and others only seconds; then only the
 * seconds are compared. False when one is missing.
 */
function isOlder(one: unknown, other: unknown): boolean {
  if (typeof one !== 'string' || typeof other !== 'string') return false
  const unit = [one, other].every(text => /\.\d/.test(text)) ? 1 : 1000
  return Math.floor(Date.parse(one) / unit) < Math.floor(Date.parse(other) / unit)
}

export function createWriteTracker(): WriteTracker {
  let changeCount = 0
  const histories = {
    task: new Map<string, RecordHistory>(),
    note: new Map<string, RecordHistory>(),
    event: new Map<string, RecordHistory>(),
    workspace: new Map<string, RecordHistory>(),
  }
  const get = (kind: RecordKind, id: string) => histories[kind].get(id) ?? NO_HISTORY

  function trackChange(kind: RecordKind, id: string, change: Partial<RecordHistory>) {
    changeCount += 1
    histories[kind].set(id, {...get(kind, id), changedAt: changeCount, ...change})
  }
  const newestWith = (kind: RecordKind, id: string, serverUpdatedAt: unknown) => {
    const {newest} = get(kind, id)
    if (typeof serverUpdatedAt !== 'string') return newest
    return newest === null || isOlder(newest, serverUpdatedAt) ? serverUpdatedAt : newest
  }

  return {
    getPosition: () => changeCount,
    getOwnVersion: (kind, id) => get(kind, id).ownVersion,
    isOutdated: (kind, id, serverUpdatedAt) => isOlder(serverUpdatedAt, get(kind, id).newest),
    isDeletedHereSince: (kind, id, position) => get(kind, id).deletedHereAt > position,
    isDeletedSince(kind, id, position) {
      const {isGone, changedAt} = get(kind, id)
      return isGone && changedAt > position
    },
    trackRemoteWrite: (kind, id, serverUpdatedAt) =>
      trackChange(kind, id, {isGone: false, newest: newestWith(kind, id, serverUpdatedAt)}),
    trackRemoteDelete: (kind, id) => trackChange(kind, id, {isGone: true}),
    confirmWrite: (kind, id, serverUpdatedAt) =>
      trackChange(kind, id, {
        isGone: false,
        newest: newestWith(kind, id, serverUpdatedAt),
        ownVersion: serverUpdatedAt || get(kind, id).ownVersion,
        deletedHereAt: 0,
      }),
    confirmDelete: (kind, id) =>
      trackChange(kind, id, {isGone: true, deletedHereAt: changeCount + 1}),
    preserveNewerRecords(kind, list, current, position) {
      const changed = new Set<string>()
      for (const [id, {changedAt}] of histories[kind]) if (changedAt > position) changed.add(id)
      if (changed.size === 0) return list
      // The stored occurrences of a changed series aren't known here, so all of its records are removed.
      const read = list.filter(({seriesId}) => !seriesId || !changed.has(seriesId))
      const isTask = kind === 'task'
      const find = (list: readonly unknown[], id: string) =>
        isTask
          ? findTaskInTree(list as Task[], id)
          : (list as {id: string}[]).find(item => item.id === id)
      const deletedIds: string[] = []
      const keptRecords: {id: string; subtasks?: Task[]}[] = []
      for (const id of changed) {
        const localRecord = find(current, id)
        if (!localRecord) {
          deletedIds.push(id)
          continue
        }
        // The fetched version is newer when another device changed the record before the list was read.
        const fetchedRecord = find(read, id) as {updatedAt?: string | null} | undefined
        if (isOlder(get(kind, id).newest, fetchedRecord?.updatedAt)) changed.delete(id)
        // Fetched subtasks are kept: each changed subtask is merged separately.
        else
          keptRecords.push(
            isTask
              ? {...localRecord, subtasks: (fetchedRecord as Task | undefined)?.subtasks ?? []}
              : localRecord,
          )
      }
      if (!isTask)
        return [...read.filter(({id}) => !changed.has(id)), ...(keptRecords as typeof read)]
      // When the tree is built, the last of two entries with the same ID wins.
      const left = removeFromTaskTree(read as unknown[] as Task[], deletedIds)
      return [...left, ...keptRecords] as unknown[] as typeof read
    },
  }
}
