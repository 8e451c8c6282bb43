import {reloadAppAsync} from 'expo'
import {appState} from './appState'
import {deviceLocales} from './locales'
import type {ReloadOnTimeZoneChange} from './types'
import {hasUnsavedWork} from './unsavedWork'

/**
 * The engine reckons in the time zone in which it began, whatever the phone says since. So the app begins
 * anew after a journey, on the first return to it that takes nothing away.
 */
export const reloadOnTimeZoneChange: ReloadOnTimeZoneChange = () => {
  const ownZone = deviceLocales.getCalendarTimeZone()
  return appState.subscribe(state => {
    const hasMoved = state === 'active' && deviceLocales.getCalendarTimeZone() !== ownZone
    if (hasMoved && !hasUnsavedWork())
      void reloadAppAsync('The time zone has changed').catch(() => {})
  })
}
