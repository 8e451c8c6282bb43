import {reloadAppAsync} from 'expo'
import {appState} from './appState'
import {deviceLocales} from './locales'
import type {ReloadOnTimeZoneChange} from './types'
import {hasUnsavedWork} from './unsavedWork'

/**
 * Hermes reads the time zone only at startup. After a change of time zone, this reloads the app the next
 * time it becomes active without unsaved work.
 */
export const reloadOnTimeZoneChange: ReloadOnTimeZoneChange = () => {
  const startupTimeZone = deviceLocales.getCalendarTimeZone()
  return appState.subscribe(state => {
    const hasChanged = state === 'active' && deviceLocales.getCalendarTimeZone() !== startupTimeZone
    if (hasChanged && !hasUnsavedWork())
      void reloadAppAsync('The time zone has changed').catch(() => {})
  })
}
