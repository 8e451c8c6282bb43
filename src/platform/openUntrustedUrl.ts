import {links} from './links'

/**
 * Addresses that an AI, a web page or another person wrote: a phone would also open other apps by them, or
 * files.
 */
export const isSafeUrlScheme = (address: string | null | undefined): address is string =>
  /^\s*(https?|mailto|tel):/i.test(address ?? '')

/** What the system refuses stays closed. */
export function openUntrustedUrl(address: string | null | undefined): void {
  if (isSafeUrlScheme(address)) links.openUrl(address.trim()).catch(() => {})
}
