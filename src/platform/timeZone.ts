import {reloadAppAsync} from 'expo'
import {appState} from './appState'
import {deviceLocales} from './locales'
import type {FollowTimeZone} from './types'
import {isWorkUnderWay} from './work'

/**
 * The engine reckons in the time zone in which it began, whatever the phone says since. So the app begins
 * anew after a journey, on the first return to it that takes nothing away.
 */
export const followTimeZone: FollowTimeZone = () => {
  const ownZone = deviceLocales.getCalendarTimeZone()
  return appState.subscribe(state => {
    const hasMoved = state === 'active' && deviceLocales.getCalendarTimeZone() !== ownZone
    if (hasMoved && !isWorkUnderWay())
      void reloadAppAsync('The time zone has changed').catch(() => {})
  })
}
