/** Asks the user and answers true while `go` would take away what they typed. */
type UnsavedChangesGuard = (go: () => void) => boolean

const guards = new Set<UnsavedChangesGuard>()

/** Returns how to stop. */
export function registerUnsavedChangesGuard(holdsUp: UnsavedChangesGuard): () => void {
  guards.add(holdsUp)
  return () => void guards.delete(holdsUp)
}

/**
 * For what opens by itself, such as a tapped notification, where a form may be open already. A form that
 * stands elsewhere keeps what was typed, so nobody is asked about it.
 */
export function confirmUnsavedChangesThen(isFormOpen: boolean, go: () => void) {
  if (!isFormOpen || ![...guards].some(holdsUp => holdsUp(go))) go()
}
