/** Asks for the back key until the returned function gives it up. */
export type SubscribeToBackKey = (onBack: () => void) => () => void

/** Who waits for the back key. The one that came last gets it, and nobody else. */
export function createBackHandlerStack() {
  const waiting: (() => void)[] = []
  const add: SubscribeToBackKey = onBack => {
    waiting.push(onBack)
    return () => void waiting.splice(waiting.lastIndexOf(onBack), 1)
  }
  return {
    add,
    /** False when nobody waits. */
    press(): boolean {
      const last = waiting.at(-1)
      last?.()
      return last !== undefined
    },
  }
}
