/** Asks the user and answers true while `go` would take away what they typed. */
type HoldsUp = (go: () => void) => boolean

const forms = new Set<HoldsUp>()

/** Returns how to stop. */
export function guardForm(holdsUp: HoldsUp): () => void {
  forms.add(holdsUp)
  return () => void forms.delete(holdsUp)
}

/**
 * For what opens by itself, such as a tapped notification, where a form may be open already. A form that
 * stands elsewhere keeps what was typed, so nobody is asked about it.
 */
export function afterUnsavedWork(isFormOpen: boolean, go: () => void) {
  if (!isFormOpen || ![...forms].some(holdsUp => holdsUp(go))) go()
}
