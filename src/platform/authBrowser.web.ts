import {getTestStub} from './testStubs.web'
import type {AuthBrowser, AuthBrowserResult} from './types'

const POLL_MS = 200

let opened: {page: Window; redirectUrl: string} | null = null

/**
 * Whether this is the answer that the page opened last was opened for, and no link. The page repeats it
 * until it has closed, and then is no source any more.
 */
export const isAuthRedirectMessage = (source: MessageEventSource | null, url: string): boolean =>
  opened !== null &&
  (source === null || source === opened.page) &&
  url.startsWith(opened.redirectUrl)

/**
 * The provider's page opens in a window of its own. It can't reach the app's URL scheme, so it hands
 * its final address back as a message: {type: "tandeo-auth-redirect", url}.
 */
export const authBrowser: AuthBrowser = {
  openAuthSession(url, redirectUrl) {
    const steered =
      getTestStub<(url: string, redirectUrl: string) => Promise<AuthBrowserResult>>('authBrowser')
    if (steered) return steered(url, redirectUrl)
    return new Promise((resolve, reject) => {
      const page = window.open(url, 'tandeo-auth', 'popup,width=480,height=720')
      // Browsers open no window long after the press that asked for it.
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
