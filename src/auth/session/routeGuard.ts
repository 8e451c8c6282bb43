import {consumePostAuthRedirect, isAuthRoute, isPublicRoute} from '../postAuthRedirect'
import {type SessionCore, isAuthenticated, isBootstrapping} from './core'
import {fireAndForget} from './service'

/** Redirects signed-out users to the sign-in screen and signed-in users away from it. */
export function createRouteGuard(core: SessionCore): void {
  let isRedirecting = false

  async function leaveAuthRoute() {
    const redirect = await consumePostAuthRedirect(core.storage.keyValueStore).catch(() => null)
    // The callback route is on top of the sign-in route. Going back to that one first removes it from the
    // history.
    if (core.state().path !== '/auth') core.replaceRoute('/auth', 'dismissTo')
    // If the target is already in the history, `dismissTo` goes back to it and doesn't open it twice.
    core.replaceRoute(redirect ?? '/', 'dismissTo')
  }

  function guard() {
    const state = core.state()
    const {path} = state
    if (path === null || isBootstrapping(state) || isPublicRoute(path) || state.isDeletingAccount)
      return
    if (isAuthenticated(state) && isAuthRoute(path)) {
      if (isRedirecting) return
      isRedirecting = true
      fireAndForget(leaveAuthRoute())
      return
    }
    isRedirecting = false
    if (!isAuthenticated(state) && !isAuthRoute(path)) core.replaceRoute('/auth')
  }

  core.watch(
    state => [
      isBootstrapping(state),
      isAuthenticated(state),
      state.path,
      state.isDeletingAccount,
      state.isPinReauthPending,
    ],
    guard,
  )
}
