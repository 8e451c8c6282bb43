/**
 * The same fields without those that have no value: an absent field must not overwrite anything
 * when records and bodies are laid over one another.
 */
export function omitUndefined<Fields extends object>(fields: Fields): Fields {
  const entries = Object.entries(fields).filter(([, value]) => value !== undefined)
  return Object.fromEntries(entries) as Fields
}

export const omit = (fields: object, names: readonly string[]): Record<string, unknown> =>
  Object.fromEntries(Object.entries(fields).filter(([name]) => !names.includes(name)))

/** A copy of the list with something else at that place. */
export function withItemAt<Item>(items: readonly Item[], place: number, item: Item): Item[] {
  const copy = [...items]
  copy[place] = item
  return copy
}

/** The same list unless `change` gives something else for one of its members. */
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
