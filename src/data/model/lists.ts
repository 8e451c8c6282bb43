import {withItemAt} from './changes'

/** Returns whether an external value has a record's `id`. */
export const hasId = (value: unknown): value is {id: string} =>
  typeof (value as {id?: unknown} | null | undefined)?.id === 'string'

/** Returns the records in a response without invalid entries. */
export const filterRecordsWithId = <Item extends {id: string}>(reply: unknown): Item[] => {
  if (!Array.isArray(reply)) return []
  return (reply.every(hasId) ? reply : reply.filter(hasId)) as Item[]
}

export const hasSameItems = (one: readonly unknown[], other: readonly unknown[]): boolean =>
  one.length === other.length && one.every((item, at) => item === other[at])

/** Returns `previous` when both lists contain the same objects, which avoids a render. */
export const reuseListIfEqual = <Item>(previous: Item[], next: Item[]): Item[] =>
  hasSameItems(next, previous) ? previous : next

/** Deep equality, optimized for comparing whole accounts. */
export function isDeepEqual(left: unknown, right: unknown): boolean {
  if (left === right) return true
  if (typeof left !== 'object' || typeof right !== 'object' || !left || !right) {
    return Object.is(left, right)
  }
  if (Array.isArray(left) || Array.isArray(right)) {
    return (
      Array.isArray(left) &&
      Array.isArray(right) &&
      left.length === right.length &&
      left.every((value, at) => isDeepEqual(value, right[at]))
    )
  }
  // A `Date` has no enumerable fields.
  if (left instanceof Date) return right instanceof Date && left.getTime() === right.getTime()
  let count = 0
  for (const field in left) {
    const value = right[field as keyof typeof right] as unknown
    if (!isDeepEqual(left[field as keyof typeof left], value)) return false
    if (value === undefined && !(field in right)) return false
    count += 1
  }
  for (const _ in right) count -= 1
  return count === 0
}

/** Inserts the item at `position`, at most at the end; -1 appends it. */
export const insertAt = <Item>(items: readonly Item[], position: number, item: Item): Item[] =>
  position < 0 ? [...items, item] : [...items.slice(0, position), item, ...items.slice(position)]

/** Replaces the item with the same ID, or inserts it at `position`. */
export function upsertById<Item extends {id: string}>(
  items: readonly Item[],
  item: Item,
  position = -1,
): Item[] {
  const index = items.findIndex(({id}) => id === item.id)
  return index < 0 ? insertAt(items, position, item) : withItemAt(items, index, item)
}

/** With more added or removed records than this, the list is treated as new. */
const LARGEST_EDIT = 8

/**
 * Replaces each record of `next` that equals the one in `previous` by the old object, so only changed rows
 * render after a fetch. Returns `previous` when nothing changed.
 */
export function reuseEqualRecords<Item extends {id: string; subtasks?: Item[]}>(
  previous: Item[],
  next: Item[],
): Item[] {
  if (previous.length === 0) return reuseListIfEqual(previous, next)
  /** Index in `previous` where the next record is if nothing has changed. */
  let index = 0
  let differences = 0
  let byId: Map<string, Item> | undefined
  const findOld = (id: string) => {
    if (previous[index]?.id === id) return previous[index++]
    differences += 1
    // After a small edit a few linear searches are cheaper than an index of all records.
    if (differences <= LARGEST_EDIT) return previous.find(one => one.id === id)
    byId ??= new Map(previous.map(one => [one.id, one]))
    return byId.get(id)
  }
  const keep = (item: Item) => {
    const old = findOld(item.id)
    if (!old || old === item) return item
    const subtasks = item.subtasks?.length
      ? reuseEqualRecords(old.subtasks ?? [], item.subtasks)
      : item.subtasks
    const current = subtasks === item.subtasks ? item : {...item, subtasks}
    return isDeepEqual(old, current) ? old : current
  }
  let merged = next
  for (let at = 0; at < next.length; at += 1) {
    const item = next[at]!
    if (item === previous[index]) {
      index += 1
      continue
    }
    if (item === previous[index + 1]) {
      index += 2
      continue
    }
    const reused = keep(item)
    if (reused === item) continue
    if (merged === next) merged = [...next]
    merged[at] = reused
  }
  return reuseListIfEqual(previous, merged)
}

/** Outside the loop below, because creating a function in each iteration is slow. */
const findIndexById = (items: readonly {id: string}[], id: string) =>
  items.findIndex(item => item.id === id)

/**
 * Normalizes a list after a small edit. `current` is the previous list, already normalized, so only changed
 * and added records are passed to `normalize`. Returns null when the lists differ more: then the caller
 * normalizes the whole list. This keeps completing one task fast in a large account.
 */
export function normalizeEditedItems<Item extends {id: string; isVirtual?: boolean}>(
  current: readonly Item[],
  next: readonly Item[],
  normalize: (item: Item) => Item,
  identityOf: (item: Item) => string,
): Item[] | null {
  let normalized = next as Item[]
  /** Copies the list only when an item changes. */
  const normalizeAt = (index: number) => {
    const item = normalize(next[index]!)
    if (item === next[index]) return
    if (normalized === next) normalized = [...next]
    normalized[index] = item
  }
  const added = new Set<string>()
  let at = 0
  let differences = 0
  for (let index = 0; index < next.length; index += 1) {
    const item = next[index]!
    if (item === current[at]) {
      at += 1
      continue
    }
    if (current[at]?.id !== item.id) {
      differences += 1
      if (differences > LARGEST_EDIT) return null
      const found = findIndexById(current, item.id)
      if (found < 0) {
        const isOrdinary = identityOf(item).endsWith(`:${item.id}`) && !item.isVirtual
        if (!isOrdinary || added.has(item.id)) return null
        added.add(item.id)
        normalizeAt(index)
        continue
      }
      // The order has changed.
      if (found < at) return null
      at = found
    }
    const old = current[at]!
    at += 1
    if (old === item) continue
    if (old.isVirtual !== item.isVirtual || identityOf(old) !== identityOf(item)) return null
    normalizeAt(index)
  }
  return normalized
}

/** Removes duplicate IDs: the last value is kept at the position of the first. */
export function uniqueById<Item extends {id: string}>(items: readonly Item[]): Item[] {
  const byId = new Map<string, Item>()
  for (const item of items) byId.set(item.id, item)
  return byId.size === items.length ? [...items] : [...byId.values()]
}

const time = (record: {updatedAt?: string | null; createdAt?: string | null}) =>
  Date.parse(record.updatedAt || record.createdAt || '') || 0

/** Sorts newest first. The order of records with equal times is stable. */
export const sortByUpdatedAt = <
  Item extends {updatedAt?: string | null; createdAt?: string | null},
>(
  items: readonly Item[],
): Item[] => {
  const times = new Map(items.map(item => [item, time(item)]))
  return [...items].sort((left, right) => times.get(right)! - times.get(left)!)
}

export const canonicalizeNoteCollection = <
  Item extends {id: string; updatedAt?: string | null; createdAt?: string | null},
>(
  notes: readonly Item[],
): Item[] => sortByUpdatedAt(uniqueById(notes))
