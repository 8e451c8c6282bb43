/*
 * Renders nothing, but requests the integrations panel and reports whether the link is a return
 * from Google Calendar.
 */
import {useLocalSearchParams} from 'expo-router'
import {firstRouteParam} from '@/platform/routeParameter'
import {useSettingsDeepLink} from './useSettingsDeepLink'

export function SettingsIntegrationsRoute() {
  const {googleCalendar} = useLocalSearchParams()
  useSettingsDeepLink({
    panel: 'integrations',
    googleCalendarCallback: firstRouteParam(googleCalendar) === 'callback',
  })
  return null
}
