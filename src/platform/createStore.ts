/** One value that can be read at any moment and followed; React reads it with `useSyncExternalStore`. */
export function createStore<State>(first: State) {
  let state = first
  const listeners = new Set<() => void>()
  const set = (next: State) => {
    if (Object.is(next, state)) return
    state = next
    listeners.forEach(listener => listener())
  }
  return {
    get: () => state,
    /** Tells nobody when nothing has changed. */
    set,
    /** Sets some fields of a state that has several. */
    change: (fields: Partial<State>) => set({...state, ...fields}),
    subscribe: (listener: () => void) => {
      listeners.add(listener)
      return () => void listeners.delete(listener)
    },
  }
}
