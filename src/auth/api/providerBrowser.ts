import {authBrowser} from '@/platform/authBrowser'
import type {AuthBrowser} from '@/platform/types'
import {getConfiguredApiUrl, isPrivateOrLocalHost, parseUrl} from './origin'
import {isNativeRelease} from './settings'

/**
 * A service on this machine also stands in for others, whose own pages know nothing of it: its `page` in
 * place of the address. Null where a real service is asked.
 */
export function getExternalPageStubUrl(page: string, address: string): string | null {
  const apiUrl = getConfiguredApiUrl()
  const isLocal = !isNativeRelease && isPrivateOrLocalHost(parseUrl(apiUrl)?.hostname ?? '')
  return isLocal ? `${apiUrl}/${page}?url=${encodeURIComponent(address)}` : null
}

/** The browser in which a provider's page runs, to sign in with it or to link it. */
export const providerBrowser: AuthBrowser = {
  openAuthSession: (address, redirectUrl) =>
    authBrowser.openAuthSession(
      getExternalPageStubUrl('provider-sign-in', address) ?? address,
      redirectUrl,
    ),
  completePendingSession: () => authBrowser.completePendingSession(),
}
