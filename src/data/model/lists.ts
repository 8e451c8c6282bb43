import {withItemAt} from './changes'

/** Whether it can be a record; what comes from outside may be anything. */
export const hasId = (value: unknown): value is {id: string} =>
  typeof (value as {id?: unknown} | null | undefined)?.id === 'string'

/** The records of a reply; what can't be one is left out, so that nothing further in stumbles over it. */
export const filterRecordsWithId = <Item extends {id: string}>(reply: unknown): Item[] => {
  if (!Array.isArray(reply)) return []
  return (reply.every(hasId) ? reply : reply.filter(hasId)) as Item[]
}

export const hasSameItems = (one: readonly unknown[], other: readonly unknown[]): boolean =>
  one.length === other.length && one.every((item, at) => item === other[at])

/** The old list when the new one holds the very same records, so that nobody redraws for nothing. */
export const reuseListIfEqual = <Item>(previous: Item[], next: Item[]): Item[] =>
  hasSameItems(next, previous) ? previous : next

/** Whether two values say the same. Written for speed: whole accounts pass through here. */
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
  // It has no fields to compare.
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

/** The list with the item at that place, as far as the list reaches there; -1 is its end. */
export const insertAt = <Item>(items: readonly Item[], position: number, item: Item): Item[] =>
  position < 0 ? [...items, item] : [...items.slice(0, position), item, ...items.slice(position)]

/** The item takes the place of the one with its id, or is added at `position`. */
export function upsertById<Item extends {id: string}>(
  items: readonly Item[],
  item: Item,
  position = -1,
): Item[] {
  const place = items.findIndex(({id}) => id === item.id)
  return place < 0 ? insertAt(items, position, item) : withItemAt(items, place, item)
}

/** More records than this that came or went are a new list rather than an edit of the old one. */
const LARGEST_EDIT = 8

/**
 * The new records, with the old object in place of each that says the same, so that a list read from
 * the service anew redraws only what has changed in it. If nothing has, it is the old list.
 */
export function reuseEqualRecords<Item extends {id: string; subtasks?: Item[]}>(
  previous: Item[],
  next: Item[],
): Item[] {
  if (previous.length === 0) return reuseListIfEqual(previous, next)
  /** Where the next one would stand if nothing had changed. */
  let place = 0
  let strange = 0
  let byId: Map<string, Item> | undefined
  const findOld = (id: string) => {
    if (previous[place]?.id === id) return previous[place++]
    strange += 1
    // Of an edit few have moved, and an index of all isn't worth making.
    if (strange <= LARGEST_EDIT) return previous.find(one => one.id === id)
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
  let kept = next
  for (let at = 0; at < next.length; at += 1) {
    const item = next[at]!
    if (item === previous[place]) {
      place += 1
      continue
    }
    if (item === previous[place + 1]) {
      place += 2
      continue
    }
    const own = keep(item)
    if (own === item) continue
    if (kept === next) kept = [...next]
    kept[at] = own
  }
  return reuseListIfEqual(previous, kept)
}

/** On its own: a function inside a loop of many rounds would slow down each of them. */
const findPlace = (items: readonly {id: string}[], id: string) =>
  items.findIndex(item => item.id === id)

/**
 * The settled list `current` after records were changed in their place and a few left out or added,
 * with only those settled anew. Null when something else has happened, and the whole list has to be
 * looked at. One tick of a checkbox would otherwise cost as much as loading the account.
 */
export function normalizeEditedItems<Item extends {id: string; isVirtual?: boolean}>(
  current: readonly Item[],
  next: readonly Item[],
  settle: (item: Item) => Item,
  identityOf: (item: Item) => string,
): Item[] | null {
  let settled = next as Item[]
  /** A long list isn't worth copying for nothing. */
  const settleAt = (place: number) => {
    const item = settle(next[place]!)
    if (item === next[place]) return
    if (settled === next) settled = [...next]
    settled[place] = item
  }
  const added = new Set<string>()
  let at = 0
  let strange = 0
  for (let place = 0; place < next.length; place += 1) {
    const item = next[place]!
    if (item === current[at]) {
      at += 1
      continue
    }
    if (current[at]?.id !== item.id) {
      strange += 1
      if (strange > LARGEST_EDIT) return null
      const found = findPlace(current, item.id)
      if (found < 0) {
        const isOrdinary = identityOf(item).endsWith(`:${item.id}`) && !item.isVirtual
        if (!isOrdinary || added.has(item.id)) return null
        added.add(item.id)
        settleAt(place)
        continue
      }
      // It stands later than before.
      if (found < at) return null
      at = found
    }
    const old = current[at]!
    at += 1
    if (old === item) continue
    if (old.isVirtual !== item.isVirtual || identityOf(old) !== identityOf(item)) return null
    settleAt(place)
  }
  return settled
}

/** One entry per id: the last one's value at the first one's place. */
export function uniqueById<Item extends {id: string}>(items: readonly Item[]): Item[] {
  const byId = new Map<string, Item>()
  for (const item of items) byId.set(item.id, item)
  return byId.size === items.length ? [...items] : [...byId.values()]
}

const time = (record: {updatedAt?: string | null; createdAt?: string | null}) =>
  Date.parse(record.updatedAt || record.createdAt || '') || 0

/** Newest first; records of the same time keep their order. */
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
