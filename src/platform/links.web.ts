import {isAuthRedirectMessage} from './authBrowser.web'
import type {CreateAppUrl, Links} from './types'

/** Tests dispatch this event to open a link in the browser. */
const LINK_EVENT = 'tandeo-url'

type Message = MessageEvent<{type?: unknown; url?: unknown} | null>

/**
 * Messages that arrive before `subscribe`. The sign-in page posts its address only once, possibly while the
 * app is still starting.
 */
const earlyMessages: Message[] = []
const storeEarlyMessage = (event: Message) => void earlyMessages.push(event)
window.addEventListener('message', storeEarlyMessage)

export const links: Links = {
  getInitialUrl: async () => window.location.href,
  subscribe(listener) {
    const onLinkEvent = (event: Event) => {
      const url = (event as CustomEvent<unknown>).detail
      if (typeof url === 'string') listener(url)
    }
    // If the app was reloaded during sign-in, `openAuthSession` no longer awaits the redirect, so we handle
    // it as a link.
    const onMessage = ({data, source}: Message) => {
      if (data?.type !== 'tandeo-auth-redirect' || typeof data.url !== 'string') return
      if (isAuthRedirectMessage(source, data.url)) return
      if (source && 'close' in source) (source as Window).close()
      listener(data.url)
      // On a phone the router opens every link by itself; in a browser we must navigate.
      if (data.url.startsWith(`${location.origin}/`)) location.assign(data.url)
    }
    window.addEventListener(LINK_EVENT, onLinkEvent)
    window.addEventListener('message', onMessage)
    window.removeEventListener('message', storeEarlyMessage)
    earlyMessages.splice(0).forEach(onMessage)
    return () => {
      window.removeEventListener(LINK_EVENT, onLinkEvent)
      window.removeEventListener('message', onMessage)
    }
  },
  openUrl: async url => {
    if (/^(https?|mailto|tel):/i.test(url)) window.open(url, '_blank', 'noopener,noreferrer')
    else throw new Error(`This browser can't open ${url}`)
  },
  openAppSettings: async () => {},
}

export const createAppUrl: CreateAppUrl = (path, query) =>
  `${location.origin}${path}?${new URLSearchParams(query)}`
