/**
 * Limits how much processing time one account can use, so that it can't slow the service down for others:
 * half of the time on average, with bursts of one second. Ordinary use is never delayed.
 */
const ALLOWED_SHARE = 0.5
const BURST_MS = 1000

const wait = (ms: number) => new Promise(resolve => setTimeout(resolve, ms))

export function createAccountThrottle(now: () => number = () => performance.now()) {
  const used = new Map<string, {ms: number; at: number}>()

  function getUsedMs(userId: string) {
    const {ms, at} = used.get(userId) ?? {ms: 0, at: 0}
    return Math.max(0, ms - (now() - at) * ALLOWED_SHARE)
  }

  const canRunNow = (userId: string) => getUsedMs(userId) <= BURST_MS

  return {
    canRunNow,
    /** Checks again after each wait, since other requests of the same account may have run meanwhile. */
    async waitUntilAllowed(userId: string) {
      while (!canRunNow(userId)) await wait((getUsedMs(userId) - BURST_MS) / ALLOWED_SHARE + 1)
    },
    /** Runs `work` and counts its synchronous time for the account. */
    runMetered<Result>(userId: string, work: () => Result): Result {
      const startedAt = now()
      try {
        return work()
      } finally {
        // Requests without a session have no account to count for.
        const ms = getUsedMs(userId) + now() - startedAt
        if (userId === '' || ms < 1) used.delete(userId)
        else used.set(userId, {ms, at: now()})
      }
    },
  }
}

export type AccountThrottle = ReturnType<typeof createAccountThrottle>
