import type {OtherTabs} from './types'

const channel = new BroadcastChannel('tandeo-session')

export const otherTabs: OtherTabs = {
  tell: () => channel.postMessage(null),
  onTold(listener) {
    channel.addEventListener('message', listener)
    return () => channel.removeEventListener('message', listener)
  },
}
