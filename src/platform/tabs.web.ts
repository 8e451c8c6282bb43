import type {Tabs} from './types'

/** A tab in the background may fall asleep in the middle of its turn. */
const LONGEST_WAIT_MS = 15_000

export const tabs: Tabs = {
  async runExclusive(name, work) {
    // The browser offers locks to pages of this machine and of https only.
    if (!navigator.locks) return work()
    let hasBegun = false
    const begin = () => {
      hasBegun = true
      return work()
    }
    try {
      const signal = AbortSignal.timeout(LONGEST_WAIT_MS)
      return await navigator.locks.request(name, {signal}, begin)
    } catch (error) {
      if (hasBegun) throw error
      return work()
    }
  },
  restart: () => window.location.reload(),
}
