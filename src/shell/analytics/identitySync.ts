import type {createAnalytics} from '@/platform/analytics/analytics'

type Facade = Pick<ReturnType<typeof createAnalytics>, 'identify' | 'capture' | 'reset'>

/** Follows who is signed in. Only settled sessions count, so a restored one is no sign-in. */
export function createIdentitySync(analytics: Facade) {
  let settledUserId: string | null | undefined
  return (isBootstrapping: boolean, userId: string | null) => {
    if (isBootstrapping) return
    const previous = settledUserId
    settledUserId = userId
    if (previous === undefined) {
      if (userId) analytics.identify(userId)
    } else if (userId && userId !== previous) {
      analytics.identify(userId)
      analytics.capture('user signed in')
    } else if (!userId && previous) {
      // The event still belongs to the user who left.
      analytics.capture('user signed out')
      analytics.reset()
    }
  }
}
