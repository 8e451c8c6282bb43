/** Checks whether a reload would now lose something: input, a recording or an awaited response. */
const unsavedWorkChecks = new Set<() => boolean>()

/** Returns a function that unregisters the check. */
export function registerUnsavedWork(isUnsaved: () => boolean): () => void {
  unsavedWorkChecks.add(isUnsaved)
  return () => void unsavedWorkChecks.delete(isUnsaved)
}

export const hasUnsavedWork = (): boolean => [...unsavedWorkChecks].some(isUnsaved => isUnsaved())
