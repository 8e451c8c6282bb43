import type {StoreCore} from './core'

/** Delays calls until the store is ready. All delayed calls share one run. */
export function deferUntilReady(core: StoreCore, run: () => Promise<void>): () => Promise<void> {
  let waiters: (() => void)[] = []
  core.watch(
    () => [core.isReady(), waiters.length],
    () => {
      if (!core.isReady() || waiters.length === 0) return
      const currentWaiters = waiters
      waiters = []
      void run().finally(() => currentWaiters.forEach(resolve => resolve()))
    },
  )
  return () => (core.isReady() ? run() : new Promise<void>(resolve => void waiters.push(resolve)))
}
