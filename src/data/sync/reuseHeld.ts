import {isSameValue} from '../model/lists'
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
  let shared = 0
  for (const field in held) {
    const [own, value] = [held[field as keyof SyncedRecord], read[field as keyof SyncedRecord]]
    if (value === undefined && !(field in read)) {
      if (!isAdded(field, own)) return false
      continue
    }
    shared += 1
    if (own !== value && field !== 'subtasks' && !isSameValue(own, value)) return false
  }
  for (const _ in read) shared -= 1
  return shared === 0
}

/**
 * The list with the store's own object for each record that says nothing new. This comes before
 * everything else, because each later step copies what the store hasn't seen yet.
 */
export function reuseHeld<Item extends SyncedRecord & {subtasks?: Item[]}>(
  read: Item[],
  held: readonly Item[],
  /** What to make of a record that says something new. */
  take = (item: Item) => item,
): Item[] {
  if (held.length === 0) return read.map(take)
  const find = createFinder(held)
  return read.map(item => {
    const old = find(item.id)
    if (old === item) return item
    if (!old || item.subtasks?.length || !saysTheSame(old, item)) return take(item)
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
  return (id: string): Item | undefined => {
    if (held[next]?.id === id) return held[next++]
    // One may have gone.
    if (held[next + 1]?.id === id) return held[(next += 2) - 1]
    nested ??= indexOf(held.flatMap(({subtasks}) => subtasks ?? []))
    return nested.get(id) ?? (all ??= indexOf(held)).get(id)
  }
}
