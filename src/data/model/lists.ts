/** The old list when the new one holds the very same records, so that nobody redraws for nothing. */
export const sameList = <Item>(previous: Item[], next: Item[]): Item[] =>
  previous.length === next.length && next.every((item, at) => item === previous[at])
    ? previous
    : next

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
