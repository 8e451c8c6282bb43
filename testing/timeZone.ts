import vm from 'node:vm'

/**
 * Takes the device to that zone; the result takes it back. The test's own `process.env` is a copy that
 * dates take no notice of, so the zone is set on the real one.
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

/** Runs a check as on a device in that zone. */
export function withTimeZone<Result>(zone: string, run: () => Result): Result {
  const goBack = setTimeZone(zone)
  try {
    return run()
  } finally {
    goBack()
  }
}
