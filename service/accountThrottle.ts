/**
 * One account that keeps the service busy must not take it from the others: it may use half of the time,
 * and a second in advance. Whoever uses it as people do never waits.
 */
const SHARE = 0.5
const IN_ADVANCE_MS = 1000

const wait = (ms: number) => new Promise(resolve => setTimeout(resolve, ms))

export function createAccountThrottle(now: () => number = () => performance.now()) {
  const used = new Map<string, {ms: number; at: number}>()

  function usedBy(userId: string) {
    const {ms, at} = used.get(userId) ?? {ms: 0, at: 0}
    return Math.max(0, ms - (now() - at) * SHARE)
  }

  const canRunNow = (userId: string) => usedBy(userId) <= IN_ADVANCE_MS

  return {
    canRunNow,
    /** Others of the same account may have come first after each wait. */
    async waitUntilAllowed(userId: string) {
      while (!canRunNow(userId)) await wait((usedBy(userId) - IN_ADVANCE_MS) / SHARE + 1)
    },
    /** Does the work and counts its time, but not that of what it leaves for later. */
    runMetered<Result>(userId: string, work: () => Result): Result {
      const begun = now()
      try {
        return work()
      } finally {
        // Strangers have no account to count it for.
        const ms = usedBy(userId) + now() - begun
        if (userId === '' || ms < 1) used.delete(userId)
        else used.set(userId, {ms, at: now()})
      }
    },
  }
}

export type AccountThrottle = ReturnType<typeof createAccountThrottle>
