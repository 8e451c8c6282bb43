/** Asks the user and answers true while `go` would take away what they typed. */
type HoldsUp = (go: () => void) => boolean

const forms = new Set<HoldsUp>()

/** Returns how to stop. */
export function guardForm(holdsUp: HoldsUp): () => void {
  forms.add(holdsUp)
  return () => void forms.delete(holdsUp)
}

/** For what takes an open form's place by itself, such as a tapped notification. */
export function afterUnsavedWork(go: () => void) {
  if (![...forms].some(holdsUp => holdsUp(go))) go()
}
