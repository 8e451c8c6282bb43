import {links} from './links'

/**
 * Allows only schemes that are safe in URLs written by an AI, a web page or another person. With others, a
 * phone could open files or arbitrary apps.
 */
export const isSafeUrlScheme = (address: string | null | undefined): address is string =>
  /^\s*(https?|mailto|tel):/i.test(address ?? '')

/** Opens the URL if its scheme is safe. Ignores errors of the system. */
export function openUntrustedUrl(address: string | null | undefined): void {
  if (isSafeUrlScheme(address)) links.openUrl(address.trim()).catch(() => {})
}
