/** Subscribes to the back key. Returns a function that unsubscribes. */
export type SubscribeToBackKey = (onBack: () => void) => () => void

/** A stack of back key handlers. Only the last one is called. */
export function createBackHandlerStack() {
  const handlers: (() => void)[] = []
  const add: SubscribeToBackKey = onBack => {
    handlers.push(onBack)
    return () => void handlers.splice(handlers.lastIndexOf(onBack), 1)
  }
  return {
    add,
    /** Calls the last handler. Returns false if there is none. */
    press(): boolean {
      const last = handlers.at(-1)
      last?.()
      return last !== undefined
    },
  }
}
