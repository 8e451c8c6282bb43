import type {Tabs} from './types'

export const tabs: Tabs = {
  runExclusive: (_name, work) => work(),
  restart() {},
}
