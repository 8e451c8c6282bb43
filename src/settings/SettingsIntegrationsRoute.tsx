import {useLocalSearchParams} from 'expo-router'
import {firstValue} from '@/platform/routeParameter'
import {useSettingsDeepLink} from './useSettingsDeepLink'

export function SettingsIntegrationsRoute() {
  const {googleCalendar} = useLocalSearchParams()
  useSettingsDeepLink({
    panel: 'integrations',
    googleCalendarCallback: firstValue(googleCalendar) === 'callback',
  })
  return null
}
