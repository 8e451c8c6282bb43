/**
 * Makes the browser ask before it closes or reloads the page while `isUnsaved` returns true. Returns a
 * function that unsubscribes.
 */
export function askBeforeUnload(isUnsaved: () => boolean): () => void {
  const ask = (event: BeforeUnloadEvent) => {
    if (isUnsaved()) event.preventDefault()
  }
  window.addEventListener('beforeunload', ask)
  return () => window.removeEventListener('beforeunload', ask)
}

/**
 * Calls `onLeave` when the page starts to close or reload, while its iframes can still respond, and `onEnd`
 * when it is hidden for good.
 */
export function subscribeToUnload(onLeave: () => void, onEnd: () => void): () => void {
  window.addEventListener('beforeunload', onLeave)
  window.addEventListener('pagehide', onEnd)
  return () => {
    window.removeEventListener('beforeunload', onLeave)
    window.removeEventListener('pagehide', onEnd)
  }
}
