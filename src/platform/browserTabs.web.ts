import type {Tabs} from './types'

/**
 * Runs the work without the lock after this time, because a background tab may be suspended while it holds
 * the lock.
 */
const LOCK_TIMEOUT_MS = 15_000

let channel: BroadcastChannel | undefined
/** Opened when first used, because an open channel keeps Node running in tests. */
const openChannel = () => (channel ??= new BroadcastChannel('tandeo-session'))

export const browserTabs: Tabs = {
  async runExclusive(name, work) {
    // Browsers offer locks only on https pages and localhost.
    if (!navigator.locks) return work()
    let hasBegun = false
    const runLocked = () => {
      hasBegun = true
      return work()
    }
    try {
      const signal = AbortSignal.timeout(LOCK_TIMEOUT_MS)
      return await navigator.locks.request(name, {signal}, runLocked)
    } catch (error) {
      if (hasBegun) throw error
      return work()
    }
  },
  restart: () => window.location.reload(),
  broadcast: () => openChannel().postMessage(null),
  onBroadcast(listener) {
    openChannel().addEventListener('message', listener)
    return () => openChannel().removeEventListener('message', listener)
  },
}
