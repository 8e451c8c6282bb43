import {authBrowser} from '@/platform/authBrowser'
import type {AuthBrowser} from '@/platform/types'
import {getConfiguredApiUrl, isPrivateOrLocalHost, parseUrl} from './origin'
import {isNativeRelease} from './settings'

/**
 * Returns the URL of a local stub for an external page, such as a sign-in provider's, which can't call back
 * to a local service. Null when the app uses a real service.
 */
export function getExternalPageStubUrl(page: string, address: string): string | null {
  const apiUrl = getConfiguredApiUrl()
  const isLocal = !isNativeRelease && isPrivateOrLocalHost(parseUrl(apiUrl)?.hostname ?? '')
  return isLocal ? `${apiUrl}/${page}?url=${encodeURIComponent(address)}` : null
}

/** Opens the page of a sign-in provider, to sign in or to link an account. */
export const providerBrowser: AuthBrowser = {
  openAuthSession: (address, redirectUrl) =>
    authBrowser.openAuthSession(
      getExternalPageStubUrl('provider-sign-in', address) ?? address,
      redirectUrl,
    ),
  completePendingSession: () => authBrowser.completePendingSession(),
}
