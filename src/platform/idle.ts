/** Longer than that nobody's work waits for others. */
const LIMIT_MS = 1000

/** Resolves when nothing is being drawn and nobody's press waits for an answer. */
export const whenIdle = (limitMs = LIMIT_MS) =>
  new Promise<void>(resolve => {
    if (typeof requestIdleCallback === 'function')
      requestIdleCallback(() => resolve(), {timeout: limitMs})
    else setTimeout(resolve, 50)
  })
