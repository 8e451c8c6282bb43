/** What would be lost if the app began anew now: something typed, a recording, an answer that is awaited. */
const unsavedWorkChecks = new Set<() => boolean>()

/** Returns how to stop. */
export function registerUnsavedWork(isUnderWay: () => boolean): () => void {
  unsavedWorkChecks.add(isUnderWay)
  return () => void unsavedWorkChecks.delete(isUnderWay)
}

export const hasUnsavedWork = (): boolean => [...unsavedWorkChecks].some(isUnderWay => isUnderWay())
