import type {Tabs} from './types'

export const tabs: Tabs = {
  // The browser offers locks to pages of this machine and of https only.
  takeTurn: async (name, work) =>
    navigator.locks ? await navigator.locks.request(name, work) : work(),
  restart: () => window.location.reload(),
}
