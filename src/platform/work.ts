/** What would be lost if the app began anew now: something typed, a recording, an answer that is awaited. */
const underWay = new Set<() => boolean>()

/** Returns how to stop. */
export function guardWork(isUnderWay: () => boolean): () => void {
  underWay.add(isUnderWay)
  return () => void underWay.delete(isUnderWay)
}

export const isWorkUnderWay = (): boolean => [...underWay].some(isUnderWay => isUnderWay())
