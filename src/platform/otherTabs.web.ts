import type {OtherTabs} from './types'

const channel = new BroadcastChannel('tandeo-session')

export const otherTabs: OtherTabs = {
  broadcast: () => channel.postMessage(null),
  onBroadcast(listener) {
    channel.addEventListener('message', listener)
    return () => channel.removeEventListener('message', listener)
  },
}
