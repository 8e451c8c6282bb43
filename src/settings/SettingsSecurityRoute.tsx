import {useSettingsDeepLink} from './useSettingsDeepLink'

export function SettingsSecurityRoute() {
  useSettingsDeepLink({panel: 'security'})
  return null
}
