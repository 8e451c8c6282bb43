/*
 * Renders nothing, but requests the sign-in panel after a Telegram callback and the overview
 * otherwise.
 */
import {useLocalSearchParams} from 'expo-router'
import {firstRouteParam} from '@/platform/routeParameter'
import {useSettingsDeepLink} from './useSettingsDeepLink'

export function SettingsRoute() {
  const {telegramLink} = useLocalSearchParams()
  useSettingsDeepLink({panel: firstRouteParam(telegramLink) === 'callback' ? 'signIn' : 'overview'})
  return null
}
