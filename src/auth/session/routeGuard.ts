import {consumePostAuthRedirect, isAuthRoute, isPublicRoute} from '../postAuthRedirect'
import {type SessionCore, isAuthenticated, isBootstrapping} from './core'
import {fireAndForget} from './service'

/** Keeps the user on routes that fit the session. */
export function createRouteGuard(core: SessionCore): void {
  let isRedirectTaken = false

  async function leaveAuthRoute() {
    const redirect = await consumePostAuthRedirect(core.storage.keyValueStore).catch(() => null)
    // The return from a provider's page lies over the sign-in, which would stay beneath what comes now.
    if (core.state().path !== '/auth') core.replaceRoute('/auth', 'dismissTo')
    // The sign-in may lie over the very page it leads to, which must not open twice.
    core.replaceRoute(redirect ?? '/', 'dismissTo')
  }

  function guard() {
    const state = core.state()
    const {path} = state
    if (path === null || isBootstrapping(state) || isPublicRoute(path) || state.isDeletingAccount)
      return
    if (isAuthenticated(state) && isAuthRoute(path)) {
      if (isRedirectTaken) return
      isRedirectTaken = true
      fireAndForget(leaveAuthRoute())
      return
    }
    isRedirectTaken = false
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
