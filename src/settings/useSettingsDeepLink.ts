import {useEffect, useEffectEvent} from 'react'
import {type SettingsSheetRequest, useSettingsSheet} from './SettingsSheetProvider'

/** Opens the settings once, when the route that calls this appears. */
export function useSettingsDeepLink(request: SettingsSheetRequest) {
  const {openSettings} = useSettingsSheet()
  const open = useEffectEvent(() => openSettings(request))
  useEffect(() => open(), [])
}
