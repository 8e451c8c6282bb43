import vm from 'node:vm'

/**
 * Sets the time zone. Returns a function that restores it. Jest's `process.env` is a copy that `Date`
 * ignores, so this changes the real one.
 */
export function setTimeZone(zone: string): () => void {
  const {env} = vm.runInThisContext('process') as NodeJS.Process
  const before = env.TZ
  env.TZ = zone
  return () => {
    if (before === undefined) delete env.TZ
    else env.TZ = before
  }
}

/** Runs a function with another time zone. */
export function withTimeZone<Result>(zone: string, run: () => Result): Result {
  const restoreTimeZone = setTimeZone(zone)
  try {
    return run()
  } finally {
    restoreTimeZone()
  }
}
