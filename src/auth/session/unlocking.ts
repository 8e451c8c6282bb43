import {consumePostAuthRedirect} from '../postAuthRedirect'
import {type SessionCore, isAuthenticated} from './core'
import {userIdOf} from './record'
import {fireAndForget} from './service'
import {SESSION_STORAGE_KEYS} from './storage'

/** One proof of either kind lifts both locks; the session check that waited for it runs now. */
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

/** An invitation lies open in every state of the session, and sent its reader here to unlock. */
async function openPostAuthRedirect(core: SessionCore) {
  const path = await consumePostAuthRedirect(core.storage.keyValueStore)
  if (path !== null) core.replaceRoute(path, 'dismissTo')
}

/** A lock belongs to the first account that is signed in with it; another one's sign-in drops it. */
export function bindLockToAccount(
  core: SessionCore,
  enabled: 'biometricEnabled' | 'pinEnabled',
  owner: 'biometricUserId' | 'pinUserId',
  drop: () => void,
) {
  function bind() {
    const state = core.state()
    const userId = userIdOf(state.session)
    if (!isAuthenticated(state) || !userId || !state[enabled]) return
    if (state[owner] === null) {
      core.set({[owner]: userId})
      fireAndForget(core.storage.keyValueStore.setItem(SESSION_STORAGE_KEYS[owner], userId))
    } else if (state[owner] !== userId) drop()
  }
  core.watch(
    state => [isAuthenticated(state), userIdOf(state.session), state[enabled], state[owner]],
    bind,
  )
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
