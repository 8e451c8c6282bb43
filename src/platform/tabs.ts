import type {Tabs} from './types'

export const tabs: Tabs = {
  takeTurn: (_name, work) => work(),
  restart() {},
}
