import type {SessionCore} from './core'

/** One proof of either kind lifts both locks; the session check that waited for it runs now. */
export function liftLocks(core: SessionCore) {
  core.set({
    biometricUnlockRequired: false,
    biometricUnlockError: 'none',
    pinUnlockRequired: false,
    pinUnlockError: 'none',
    isUserLoading: core.session().user === null,
    sessionCheckDone: false,
  })
}

/** Hands the running call's outcome to everybody who asks before it has ended. */
export function singleFlight<Parameters extends unknown[], Result>(
  run: (...parameters: Parameters) => Promise<Result>,
) {
  let running: Promise<Result> | null = null
  return (...parameters: Parameters): Promise<Result> => {
    running ??= run(...parameters).finally(() => (running = null))
    return running
  }
}
