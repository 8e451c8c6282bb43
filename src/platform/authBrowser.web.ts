import {getTestStub} from './testStubs.web'
import type {AuthBrowser, AuthBrowserResult} from './types'

const POLL_MS = 200

let opened: {page: Window; redirectUrl: string} | null = null

/**
 * Returns whether a message is the redirect that `openAuthSession` awaits, rather than a link to open. The
 * sign-in page repeats the message until it is closed; after that, `source` is null.
 */
export const isAuthRedirectMessage = (source: MessageEventSource | null, url: string): boolean =>
  opened !== null &&
  (source === null || source === opened.page) &&
  url.startsWith(opened.redirectUrl)

/**
 * Opens the provider's sign-in page in a popup. A page can't open the app's URL scheme in a browser, so it
 * posts its final address to this window: {type: "tandeo-auth-redirect", url}.
 */
export const authBrowser: AuthBrowser = {
  openAuthSession(url, redirectUrl) {
    const stub =
      getTestStub<(url: string, redirectUrl: string) => Promise<AuthBrowserResult>>('authBrowser')
    if (stub) return stub(url, redirectUrl)
    return new Promise((resolve, reject) => {
      const page = window.open(url, 'tandeo-auth', 'popup,width=480,height=720')
      // Browsers block a popup that opens too long after the press.
      if (!page) {
        reject(new Error())
        return
      }
      opened = {page, redirectUrl}
      const finish = (result: AuthBrowserResult) => {
        window.removeEventListener('message', onMessage)
        clearInterval(closedCheck)
        resolve(result)
      }
      const onMessage = (event: MessageEvent<unknown>) => {
        if (event.source !== page) return
        const data = event.data as {type?: unknown; url?: unknown} | null
        if (data?.type !== 'tandeo-auth-redirect' || typeof data.url !== 'string') return
        if (!data.url.startsWith(redirectUrl)) return
        page.close()
        finish({type: 'success', url: data.url})
      }
      const closedCheck = setInterval(() => {
        if (page.closed) finish({type: 'cancel'})
      }, POLL_MS)
      window.addEventListener('message', onMessage)
    })
  },
  completePendingSession() {},
}
