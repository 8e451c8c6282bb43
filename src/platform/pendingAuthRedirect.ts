/**
 * Android hands the address with which a provider's page ends to the app twice: to whoever opened the page
 * and as a link.
 */
let pendingRedirectUrl: string | null = null

export const setPendingAuthRedirect = (redirectUrl: string | null): void =>
  void (pendingRedirectUrl = redirectUrl)

export const isPendingAuthRedirect = (url: string): boolean =>
  pendingRedirectUrl !== null && url.startsWith(pendingRedirectUrl)
