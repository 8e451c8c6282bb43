/** Until the returned function is called, the browser asks before the page goes with something unsaved. */
export function askBeforeUnload(isUnsaved: () => boolean): () => void {
  const ask = (event: BeforeUnloadEvent) => {
    if (isUnsaved()) event.preventDefault()
  }
  window.addEventListener('beforeunload', ask)
  return () => window.removeEventListener('beforeunload', ask)
}

/** Tells of a reload or a closed tab before the page is hidden, while frames in it can still answer. */
export function subscribeToUnload(listener: () => void): () => void {
  window.addEventListener('beforeunload', listener)
  return () => window.removeEventListener('beforeunload', listener)
}
