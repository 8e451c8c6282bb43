import {consumePostAuthRedirect} from '../postAuthRedirect'
import {type SessionCore, isAuthenticated} from './core'
import {getSessionUserId} from './record'
import {fireAndForget} from './service'
import {SESSION_STORAGE_KEYS} from './storage'

/** Unlocks the app after a successful PIN or biometric check, then starts the pending session check. */
export function unlockSession(core: SessionCore) {
  core.set({
    biometricUnlockRequired: false,
    biometricUnlockError: 'none',
    pinUnlockRequired: false,
    pinUnlockError: 'none',
    isUserLoading: core.session().user === null,
    sessionCheckDone: false,
  })
  fireAndForget(openPostAuthRedirect(core))
}

/** Opens the saved redirect, for example an invitation whose page required unlocking. */
async function openPostAuthRedirect(core: SessionCore) {
  const path = await consumePostAuthRedirect(core.storage.keyValueStore)
  if (path !== null) core.replaceRoute(path, 'dismissTo')
}

/**
 * Binds a lock to the first account that signs in with it. If another account signs in, `removeLock` removes the
 * lock.
 */
export function bindLockToAccount(
  core: SessionCore,
  enabled: 'biometricEnabled' | 'pinEnabled',
  owner: 'biometricUserId' | 'pinUserId',
  removeLock: () => void,
) {
  function bind() {
    const state = core.state()
    const userId = getSessionUserId(state.session)
    if (!isAuthenticated(state) || !userId || !state[enabled]) return
    if (state[owner] === null) {
      core.set({[owner]: userId})
      fireAndForget(core.storage.keyValueStore.setItem(SESSION_STORAGE_KEYS[owner], userId))
    } else if (state[owner] !== userId) removeLock()
  }
  core.watch(
    state => [
      isAuthenticated(state),
      getSessionUserId(state.session),
      state[enabled],
      state[owner],
    ],
    bind,
  )
}

/** Returns the promise in flight to all callers until it settles. */
export function singleFlight<Parameters extends unknown[], Result>(
  run: (...parameters: Parameters) => Promise<Result>,
) {
  let inFlight: Promise<Result> | null = null
  return (...parameters: Parameters): Promise<Result> => {
    inFlight ??= run(...parameters).finally(() => (inFlight = null))
    return inFlight
  }
}
