/** Until the returned function is called, the browser asks before the page goes with something unsaved. */
export function askBeforeUnload(isUnsaved: () => boolean): () => void {
  const ask = (event: BeforeUnloadEvent) => {
    if (isUnsaved()) event.preventDefault()
  }
  window.addEventListener('beforeunload', ask)
  return () => window.removeEventListener('beforeunload', ask)
}

/**
 * Tells of a reload or a closed tab before the page is hidden, while frames in it can still answer, and once more
 * at its very end, when they have.
 */
export function subscribeToUnload(listener: () => void): () => void {
  const events = ['beforeunload', 'pagehide']
  for (const event of events) window.addEventListener(event, listener)
  return () => {
    for (const event of events) window.removeEventListener(event, listener)
  }
}
