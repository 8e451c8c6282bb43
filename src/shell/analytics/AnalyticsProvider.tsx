import type {ReactNode} from 'react'
import {analyticsClient} from '@/platform/analytics/analytics'

export function AnalyticsProvider({children}: {children: ReactNode}) {
  if (!analyticsClient) return children
  // Autocapture is off: screens are reported by AnalyticsScreenTracker, touches aren't reported.
  return (
    <analyticsClient.Provider
      client={analyticsClient}
      autocapture={{captureScreens: false, captureTouches: false}}
    >
      {children}
    </analyticsClient.Provider>
  )
}
