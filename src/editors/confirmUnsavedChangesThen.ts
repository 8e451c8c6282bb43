/** If there are unsaved changes, asks the user before calling `go` and returns true. Otherwise returns false. */
type UnsavedChangesGuard = (go: () => void) => boolean

const guards = new Set<UnsavedChangesGuard>()

/** Returns a function that removes the guard. */
export function registerUnsavedChangesGuard(guard: UnsavedChangesGuard): () => void {
  guards.add(guard)
  return () => void guards.delete(guard)
}

/**
 * Calls `go`, for example to open a tapped notification. If that would replace an open form with unsaved changes, it
 * asks the user first.
 */
export function confirmUnsavedChangesThen(isFormOpen: boolean, go: () => void) {
  if (!isFormOpen || ![...guards].some(guard => guard(go))) go()
}
