import {authBrowser} from '@/platform/authBrowser'
import type {AuthBrowser} from '@/platform/types'
import {getConfiguredApiUrl, isPrivateOrLocalHost, parseUrl} from './origin'
import {isNativeRelease} from './settings'

/** A service on this machine also stands in for the providers, whose own pages know nothing of it. */
function standInAddress(address: string): string {
  const apiUrl = getConfiguredApiUrl()
  const isLocal = !isNativeRelease && isPrivateOrLocalHost(parseUrl(apiUrl)?.hostname ?? '')
  return isLocal ? `${apiUrl}/provider-sign-in?url=${encodeURIComponent(address)}` : address
}

/** The browser in which a provider's page runs, to sign in with it or to link it. */
export const providerBrowser: AuthBrowser = {
  openAuthSession: (address, redirectUrl) =>
    authBrowser.openAuthSession(standInAddress(address), redirectUrl),
  completePendingSession: () => authBrowser.completePendingSession(),
}
