/** Creates an observable value; React reads it with `useSyncExternalStore`. */
export function createStore<State>(initial: State) {
  let state = initial
  const listeners = new Set<() => void>()
  const set = (next: State) => {
    if (Object.is(next, state)) return
    state = next
    listeners.forEach(listener => listener())
  }
  return {
    get: () => state,
    /** Listeners are called only when the value has changed. */
    set,
    /** Merges `fields` into the state. */
    change: (fields: Partial<State>) => {
      const names = Object.keys(fields) as (keyof State)[]
      if (names.some(name => !Object.is(fields[name], state[name]))) set({...state, ...fields})
    },
    subscribe: (listener: () => void) => {
      listeners.add(listener)
      return () => void listeners.delete(listener)
    },
  }
}
