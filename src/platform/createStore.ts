/** One value that can be read at any moment and followed; React reads it with `useSyncExternalStore`. */
export function createStore<State>(first: State) {
  let state = first
  const listeners = new Set<() => void>()
  return {
    get: () => state,
    /** Tells nobody when nothing has changed. */
    set: (next: State) => {
      if (Object.is(next, state)) return
      state = next
      listeners.forEach(listener => listener())
    },
    subscribe: (listener: () => void) => {
      listeners.add(listener)
      return () => void listeners.delete(listener)
    },
  }
}
