import type {createAnalytics} from '@/platform/analytics/analytics'

type Facade = Pick<ReturnType<typeof createAnalytics>, 'identify' | 'capture' | 'reset'>

/**
 * Reports sign-ins and sign-outs. Ignores the time before the session has been restored, so a restored
 * session isn't a sign-in.
 */
export function createIdentitySync(analytics: Facade) {
  let lastUserId: string | null | undefined
  return (isBootstrapping: boolean, userId: string | null) => {
    if (isBootstrapping) return
    const previous = lastUserId
    lastUserId = userId
    if (previous === undefined) {
      if (userId) analytics.identify(userId)
    } else if (userId && userId !== previous) {
      analytics.identify(userId)
      analytics.capture('user signed in')
    } else if (!userId && previous) {
      // Captured before the reset, so that the event belongs to the user who signed out.
      analytics.capture('user signed out')
      analytics.reset()
    }
  }
}
