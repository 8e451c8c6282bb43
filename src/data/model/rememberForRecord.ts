/**
 * A record is replaced when it changes, never written to, so what was read from it holds as long as it
 * lives. Reading dates and documents takes longer than most rules that use them.
 */
export function rememberForRecord<Item extends object, Result>(
  read: (record: Item) => Result,
): (record: Item) => Result {
  const known = new WeakMap<Item, {result: Result}>()
  return record => {
    let entry = known.get(record)
    if (!entry) {
      entry = {result: read(record)}
      known.set(record, entry)
    }
    return entry.result
  }
}
