import {isAuthRedirectMessage} from './authBrowser.web'
import type {CreateAppUrl, Links} from './types'

/** An address "arrives" in a browser as this event, which a test can send. */
const ARRIVAL = 'tandeo-url'

type Message = MessageEvent<{type?: unknown; url?: unknown} | null>

/** The provider's page may answer while the app still starts, and says it only once. */
const early: Message[] = []
const keep = (event: Message) => void early.push(event)
window.addEventListener('message', keep)

export const links: Links = {
  getInitialUrl: async () => window.location.href,
  subscribe(listener) {
    const onArrival = (event: Event) => {
      const url = (event as CustomEvent<unknown>).detail
      if (typeof url === 'string') listener(url)
    }
    // The provider's page answers an app that was loaded anew meanwhile: nobody waits for it there.
    const onMessage = ({data, source}: Message) => {
      if (data?.type !== 'tandeo-auth-redirect' || typeof data.url !== 'string') return
      if (isAuthRedirectMessage(source, data.url)) return
      if (source && 'close' in source) (source as Window).close()
      listener(data.url)
      // A phone's router follows every link; a browser has to be led to what is a page of the app.
      if (data.url.startsWith(`${location.origin}/`)) location.assign(data.url)
    }
    window.addEventListener(ARRIVAL, onArrival)
    window.addEventListener('message', onMessage)
    window.removeEventListener('message', keep)
    early.splice(0).forEach(onMessage)
    return () => {
      window.removeEventListener(ARRIVAL, onArrival)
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
