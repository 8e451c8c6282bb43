import type {Links} from './types'

/** An address "arrives" in a browser as this event, which a test or the provider's page can send. */
const ARRIVAL = 'tandeo-url'

export const links: Links = {
  getInitialUrl: async () => window.location.href,
  subscribe(listener) {
    const onArrival = (event: Event) => {
      const url = (event as CustomEvent<unknown>).detail
      if (typeof url === 'string') listener(url)
    }
    window.addEventListener(ARRIVAL, onArrival)
    return () => window.removeEventListener(ARRIVAL, onArrival)
  },
  openUrl: async url => {
    if (/^(https?|mailto|tel):/i.test(url)) window.open(url, '_blank', 'noopener,noreferrer')
    else throw new Error(`This browser can't open ${url}`)
  },
  openAppSettings: async () => {},
}
