let place: string | undefined

/** Midnight on a winter's and on a summer's day: in another time zone they are other moments. */
function readPlace(): string {
  // Nobody travels while a list is drawn, and it asks thousands of times.
  void Promise.resolve().then(() => (place = undefined))
  return (place = [0, 6].map(month => new Date(2027, month).getTime()).join())
}

/**
 * A record is replaced when it changes, never written to, so what was read from it holds as long as it
 * lives and the device stays in its time zone. Reading dates and documents takes longer than most rules
 * that use them.
 */
export function memoizeByRecord<Item extends object, Result>(
  read: (record: Item) => Result,
): (record: Item) => Result {
  let known = new WeakMap<Item, {result: Result}>()
  let knownPlace: string | undefined
  return record => {
    const here = place ?? readPlace()
    if (here !== knownPlace) {
      knownPlace = here
      known = new WeakMap()
    }
    let entry = known.get(record)
    if (!entry) {
      entry = {result: read(record)}
      known.set(record, entry)
    }
    return entry.result
  }
}
