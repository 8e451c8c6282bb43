import type {ReactNode} from 'react'
import {analyticsClient} from '@/platform/analytics/analytics'

export function AnalyticsProvider({children}: {children: ReactNode}) {
  if (!analyticsClient) return children
  // Screens are reported by AnalyticsScreenTracker alone, touches not at all.
  return (
    <analyticsClient.Provider
      client={analyticsClient}
      autocapture={{captureScreens: false, captureTouches: false}}
    >
      {children}
    </analyticsClient.Provider>
  )
}
