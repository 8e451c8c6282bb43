/** Until the returned function is called, the browser asks before the page goes with something unsaved. */
export function askBeforeUnload(isUnsaved: () => boolean): () => void {
  const ask = (event: BeforeUnloadEvent) => {
    if (isUnsaved()) event.preventDefault()
  }
  window.addEventListener('beforeunload', ask)
  return () => window.removeEventListener('beforeunload', ask)
}

/**
 * Tells of a reload or a closed tab: first before the page is hidden, while frames in it can still answer, and
 * then at its very end.
 */
export function subscribeToUnload(onLeave: () => void, onEnd: () => void): () => void {
  window.addEventListener('beforeunload', onLeave)
  window.addEventListener('pagehide', onEnd)
  return () => {
    window.removeEventListener('beforeunload', onLeave)
    window.removeEventListener('pagehide', onEnd)
  }
}
