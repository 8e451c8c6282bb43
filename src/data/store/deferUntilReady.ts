import type {StoreCore} from './core'

/** Callers that come before the store is ready share one run, which starts as soon as it is. */
export function deferUntilReady(core: StoreCore, run: () => Promise<void>): () => Promise<void> {
  let waiters: (() => void)[] = []
  core.watch(
    () => [core.isReady(), waiters.length],
    () => {
      if (!core.isReady() || waiters.length === 0) return
      const taken = waiters
      waiters = []
      void run().finally(() => taken.forEach(resolve => resolve()))
    },
  )
  return () => (core.isReady() ? run() : new Promise<void>(resolve => void waiters.push(resolve)))
}
