/** Resolves after this time even if the app is still busy. */
const TIMEOUT_MS = 1000

/** Resolves when the app is idle, with no pending rendering or input. */
export const whenIdle = (timeoutMs = TIMEOUT_MS) =>
  new Promise<void>(resolve => {
    if (typeof requestIdleCallback === 'function')
      requestIdleCallback(() => resolve(), {timeout: timeoutMs})
    else setTimeout(resolve, 50)
  })
