/*
 * Renders nothing and reports the current path, with its private parts masked, on mount and after
 * each change of path.
 */
import {usePathname} from 'expo-router'
import {useEffect} from 'react'
import {analytics} from '@/platform/analytics/analytics'
import {getReportedScreenName} from './getReportedScreenName'

export function AnalyticsScreenTracker() {
  const path = usePathname()
  useEffect(() => analytics.screen(getReportedScreenName(path)), [path])
  return null
}
