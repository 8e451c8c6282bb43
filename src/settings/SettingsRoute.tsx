import {useLocalSearchParams} from 'expo-router'
import {firstValue} from '@/platform/routeParameter'
import {useSettingsDeepLink} from './useSettingsDeepLink'

export function SettingsRoute() {
  const {telegramLink} = useLocalSearchParams()
  useSettingsDeepLink({panel: firstValue(telegramLink) === 'callback' ? 'signIn' : 'overview'})
  return null
}
