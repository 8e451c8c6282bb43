import {usePathname} from 'expo-router'
import {useEffect} from 'react'
import {analytics} from '@/platform/analytics/analytics'
import {reportedScreenName} from './reportedScreenName'

export function AnalyticsScreenTracker() {
  const path = usePathname()
  useEffect(() => analytics.screen(reportedScreenName(path)), [path])
  return null
}
