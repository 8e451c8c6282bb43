/**
 * Android hands the address with which a provider's page ends to the app twice: to whoever opened the page
 * and as a link.
 */
let awaited: string | null = null

export const awaitReturn = (redirectUrl: string | null): void => void (awaited = redirectUrl)

export const isAwaitedReturn = (url: string): boolean => awaited !== null && url.startsWith(awaited)
