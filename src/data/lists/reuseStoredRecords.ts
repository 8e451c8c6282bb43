import {isDeepEqual} from '../model/lists'
import type {SyncedRecord} from '../types'

/** What the store adds to every record, and what it adds when there is nothing to say. */
const isAdded = (field: string, value: unknown) =>
  field === 'sync' ||
  field === 'serverUpdatedAt' ||
  field === 'subtasks' ||
  (value === null &&
    (field === 'parentId' || field === 'simpleRecurrence' || field === 'recurring'))

function saysTheSame(held: SyncedRecord, read: SyncedRecord): boolean {
  if (held.sync?.status !== 'synced' || held.serverUpdatedAt !== (read.updatedAt ?? null)) {
    return false
  }
  let unseen = 0
  for (const _ in read) unseen += 1
  for (const field in held) {
    const own = held[field as keyof SyncedRecord]
    const value = read[field as keyof SyncedRecord]
    if (value === undefined) {
      if (own !== undefined && !isAdded(field, own)) return false
      continue
    }
    unseen -= 1
    if (own !== value && field !== 'subtasks' && !isDeepEqual(own, value)) return false
  }
  return unseen === 0
}

/**
 * The list with the store's own object for each record that says nothing new. This comes before
 * everything else, because each later step copies what the store hasn't seen yet.
 */
export function reuseStoredRecords<Item extends SyncedRecord & {subtasks?: Item[]}>(
  read: Item[],
  held: readonly Item[],
  /** What to make of a record that says something new. */
  take: (item: Item, old?: Item) => Item,
): Item[] {
  const find = createFinder(held)
  return read.map(item => {
    const old = find(item)
    if (old === item) return item
    if (!old || item.subtasks?.length || !saysTheSame(old, item)) return take(item, old)
    // In a flat list the subtasks have entries of their own.
    return old.subtasks?.length ? {...old, subtasks: []} : old
  })
}

/** Finds records that are asked for in nearly the order of the list, which needs no index of it. */
function createFinder<Item extends {id: string; subtasks?: Item[]}>(held: readonly Item[]) {
  const indexOf = (items: readonly Item[], index = new Map<string, Item>()) => {
    for (const item of items) {
      index.set(item.id, item)
      if (item.subtasks?.length) indexOf(item.subtasks, index)
    }
    return index
  }
  let nested: Map<string, Item> | undefined
  let all: Map<string, Item> | undefined
  let next = 0
  return (item: Item): Item | undefined => {
    if (held[next] === item) return held[next++]
    const {id} = item
    if (held[next]?.id === id) return held[next++]
    // One may have gone.
    if (held[next + 1]?.id === id) return held[(next += 2) - 1]
    nested ??= indexOf(held.flatMap(({subtasks}) => subtasks ?? []))
    return nested.get(id) ?? (all ??= indexOf(held)).get(id)
  }
}
