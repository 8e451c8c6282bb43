import vm from 'node:vm'

/**
 * Runs a check as on a device in that zone. The test's own `process.env` is a copy that dates take
 * no notice of, so the zone is set on the real one.
 */
export function inTimeZone<Result>(zone: string, run: () => Result): Result {
  const {env} = vm.runInThisContext('process') as NodeJS.Process
  const before = env.TZ
  env.TZ = zone
  try {
    return run()
  } finally {
    if (before === undefined) delete env.TZ
    else env.TZ = before
  }
}
