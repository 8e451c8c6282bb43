const quietly = (step: () => void) => {
  try {
    step()
  } catch {
    // It was gone already.
  }
}

/**
 * What a session has opened. When the session ends, all of it is given back, the latest first, and
 * what arrives only afterwards at once.
 */
export function createResourceScope() {
  const releases: (() => void)[] = []
  const ending = new AbortController()
  let stopWaiting = (_reason: unknown) => {}
  const over = new Promise<never>((_resolve, reject) => (stopWaiting = reject))
  over.catch(() => {})

  function addCleanup(release: () => void) {
    if (ending.signal.aborted) quietly(release)
    else releases.push(release)
  }
  /** Waits for the work, but no longer than the session lasts. */
  const untilDisposed = <Result>(work: Promise<Result>) => Promise.race([over, work])

  return {
    /** For requests that are of no use afterwards. */
    signal: ending.signal,
    addCleanup,
    untilDisposed,
    acquire: <Thing>(opening: Promise<Thing>, release: (thing: Thing) => void) =>
      untilDisposed(
        opening.then(thing => {
          addCleanup(() => release(thing))
          return thing
        }),
      ),
    /** Whoever waits fails with this reason. */
    dispose: (reason?: unknown) => {
      stopWaiting(reason)
      ending.abort()
      releases.splice(0).reverse().forEach(quietly)
    },
  }
}
