let timeZoneKey: string | undefined

/** Returns a text that identifies the device's time zone: its midnights in winter and in summer. */
function readTimeZoneKey(): string {
  // Cached until the current task ends, because rendering a list calls this thousands of times.
  void Promise.resolve().then(() => (timeZoneKey = undefined))
  return (timeZoneKey = [0, 6].map(month => new Date(2027, month).getTime()).join())
}

/**
 * Caches a value computed from a record. Records are immutable, so it is valid until the device changes its
 * time zone, on which parsed dates depend.
 */
export function memoizeByRecord<Item extends object, Result>(
  compute: (record: Item) => Result,
): (record: Item) => Result {
  let cache = new WeakMap<Item, {result: Result}>()
  let cachedKey: string | undefined
  return record => {
    const currentKey = timeZoneKey ?? readTimeZoneKey()
    if (currentKey !== cachedKey) {
      cachedKey = currentKey
      cache = new WeakMap()
    }
    let entry = cache.get(record)
    if (!entry) {
      entry = {result: compute(record)}
      cache.set(record, entry)
    }
    return entry.result
  }
}
