import {isDeepEqual} from '../model/lists'
import type {SyncedRecord} from '../types'

/** Returns whether the store adds this field itself, so it is missing in responses. */
const isAdded = (field: string, value: unknown) =>
  field === 'sync' ||
  field === 'serverUpdatedAt' ||
  field === 'subtasks' ||
  (value === null &&
    (field === 'parentId' || field === 'simpleRecurrence' || field === 'recurring'))

function isUnchanged(current: SyncedRecord, fetched: SyncedRecord): boolean {
  if (
    current.sync?.status !== 'synced' ||
    current.serverUpdatedAt !== (fetched.updatedAt ?? null)
  ) {
    return false
  }
  let remainingFields = 0
  for (const _ in fetched) remainingFields += 1
  for (const field in current) {
    const currentValue = current[field as keyof SyncedRecord]
    const value = fetched[field as keyof SyncedRecord]
    if (value === undefined) {
      if (currentValue !== undefined && !isAdded(field, currentValue)) return false
      continue
    }
    remainingFields -= 1
    if (currentValue !== value && field !== 'subtasks' && !isDeepEqual(currentValue, value))
      return false
  }
  return remainingFields === 0
}

/**
 * Replaces unchanged records by the store's own objects. This must be the first step, because all later steps
 * copy unknown objects.
 */
export function reuseStoredRecords<Item extends SyncedRecord & {subtasks?: Item[]}>(
  fetched: Item[],
  current: readonly Item[],
  /** Converts a new or changed record. */
  convert: (item: Item, old?: Item) => Item,
): Item[] {
  const find = createFinder(current)
  return fetched.map(item => {
    const old = find(item)
    if (old === item) return item
    if (!old || item.subtasks?.length || !isUnchanged(old, item)) return convert(item, old)
    // In a flat list the subtasks are separate entries.
    return old.subtasks?.length ? {...old, subtasks: []} : old
  })
}

/**
 * Returns a function that finds the store's record for an item. It is fast when both lists have nearly the
 * same order, since it then needs no index.
 */
function createFinder<Item extends {id: string; subtasks?: Item[]}>(current: readonly Item[]) {
  const indexOf = (items: readonly Item[], index = new Map<string, Item>()) => {
    for (const item of items) {
      index.set(item.id, item)
      if (item.subtasks?.length) indexOf(item.subtasks, index)
    }
    return index
  }
  let nested: Map<string, Item> | undefined
  let all: Map<string, Item> | undefined
  let nextIndex = 0
  return (item: Item): Item | undefined => {
    if (current[nextIndex] === item) return current[nextIndex++]
    const {id} = item
    if (current[nextIndex]?.id === id) return current[nextIndex++]
    // If one record was removed, the next one matches.
    if (current[nextIndex + 1]?.id === id) return current[(nextIndex += 2) - 1]
    nested ??= indexOf(current.flatMap(({subtasks}) => subtasks ?? []))
    return nested.get(id) ?? (all ??= indexOf(current)).get(id)
  }
}
