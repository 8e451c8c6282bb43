import {useEffect, useEffectEvent} from 'react'
import {type SettingsSheetRequest, useSettingsSheet} from './SettingsSheetProvider'

/** Opens the settings once, when the calling route is mounted. */
export function useSettingsDeepLink(request: SettingsSheetRequest) {
  const {openSettings} = useSettingsSheet()
  const open = useEffectEvent(() => openSettings(request))
  useEffect(() => open(), [])
}
