/**
 * The redirect URL of the sign-in page that is open, else null. Android delivers the redirect twice, as the
 * result of `openAuthSession` and as a link, so the link must be ignored.
 */
let pendingRedirectUrl: string | null = null

export const setPendingAuthRedirect = (redirectUrl: string | null): void =>
  void (pendingRedirectUrl = redirectUrl)

export const isPendingAuthRedirect = (url: string): boolean =>
  pendingRedirectUrl !== null && url.startsWith(pendingRedirectUrl)
