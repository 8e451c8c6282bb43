/** The old list when the new one holds the very same records, so that nobody redraws for nothing. */
export const sameList = <Item>(previous: Item[], next: Item[]): Item[] =>
  previous.length === next.length && next.every((item, at) => item === previous[at])
    ? previous
    : next

function isSameValue(left: unknown, right: unknown): boolean {
  if (Object.is(left, right)) return true
  if (typeof left !== 'object' || typeof right !== 'object' || !left || !right) return false
  if (Array.isArray(left) || Array.isArray(right)) {
    return (
      Array.isArray(left) &&
      Array.isArray(right) &&
      left.length === right.length &&
      left.every((value, at) => isSameValue(value, right[at]))
    )
  }
  const fields = Object.keys(left)
  return (
    fields.length === Object.keys(right).length &&
    fields.every(
      field =>
        field in right &&
        isSameValue(left[field as keyof typeof left], right[field as keyof typeof right]),
    )
  )
}

/**
 * The new records, with the old object in place of each that says the same, so that a list read from
 * the service anew redraws only what has changed in it.
 */
export function keepUnchanged<Item extends {id: string; subtasks?: Item[]}>(
  previous: readonly Item[],
  next: Item[],
): Item[] {
  if (previous.length === 0 || next === previous) return next
  let byId: Map<string, Item> | undefined
  const kept = next.map((item, at) => {
    if (item === previous[at]) return item
    byId ??= new Map(previous.map(old => [old.id, old]))
    const old = byId.get(item.id)
    if (!old || old === item) return item
    const subtasks = item.subtasks && keepUnchanged(old.subtasks ?? [], item.subtasks)
    const current = subtasks === item.subtasks ? item : {...item, subtasks}
    return isSameValue(old, current) ? old : current
  })
  return kept.some((item, at) => item !== next[at]) ? kept : next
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
