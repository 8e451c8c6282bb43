/** Removes fields that are undefined, so that spreading the result doesn't overwrite existing values. */
export function omitUndefined<Fields extends object>(fields: Fields): Fields {
  const entries = Object.entries(fields).filter(([, value]) => value !== undefined)
  return Object.fromEntries(entries) as Fields
}

export const omitFields = (fields: object, names: readonly string[]): Record<string, unknown> =>
  Object.fromEntries(Object.entries(fields).filter(([name]) => !names.includes(name)))

/** Returns a copy of the list with the item at `index` replaced. */
export function withItemAt<Item>(items: readonly Item[], index: number, item: Item): Item[] {
  const copy = [...items]
  copy[index] = item
  return copy
}

/** Maps the items, but returns the same list when no item changes. */
export function mapPreservingIdentity<Item>(items: Item[], change: (item: Item) => Item): Item[] {
  let changed: Item[] | null = null
  items.forEach((item, at) => {
    const next = change(item)
    if (next === item) return
    changed ??= [...items]
    changed[at] = next
  })
  return changed ?? items
}
