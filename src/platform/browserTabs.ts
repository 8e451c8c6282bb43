import type {Tabs} from './types'

export const browserTabs: Tabs = {
  runExclusive: (_name, work) => work(),
  restart() {},
  broadcast() {},
  onBroadcast: () => () => {},
}
