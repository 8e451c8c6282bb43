const ignoreErrors = (step: () => void) => {
  try {
    step()
  } catch {
    // Ignore the error: the resource was already closed.
  }
}

/**
 * Owns the resources of a session. `dispose` closes them in reverse order; resources that open
 * later are closed immediately.
 */
export function createResourceScope() {
  const releases: (() => void)[] = []
  const abortController = new AbortController()
  let stopWaiting = (_reason: unknown) => {}
  const disposed = new Promise<never>((_resolve, reject) => (stopWaiting = reject))
  disposed.catch(() => {})

  function addCleanup(release: () => void) {
    if (abortController.signal.aborted) ignoreErrors(release)
    else releases.push(release)
  }
  /** Waits for the work, but rejects when the scope is disposed. */
  const untilDisposed = <Result>(work: Promise<Result>) => Promise.race([disposed, work])

  return {
    /** Aborts requests when the scope is disposed. */
    signal: abortController.signal,
    addCleanup,
    untilDisposed,
    acquire: <Thing>(opening: Promise<Thing>, release: (thing: Thing) => void) =>
      untilDisposed(
        opening.then(thing => {
          addCleanup(() => release(thing))
          return thing
        }),
      ),
    /** Pending waits reject with this reason. */
    dispose: (reason?: unknown) => {
      stopWaiting(reason)
      abortController.abort()
      releases.splice(0).reverse().forEach(ignoreErrors)
    },
  }
}
