import {reloadAppAsync} from 'expo'
import {appState} from './appState'
import {deviceLocales} from './locales'
import {reloadOnTimeZoneChange} from './timeZone'
import type {AppStateValue} from './types'
import {askBeforeUnload} from './unload'

jest.mock('expo', () => ({...jest.requireActual<object>('expo'), reloadAppAsync: jest.fn()}))

test('after a change of time zone the app reloads on the next return without unsaved work', () => {
  const reload = jest.mocked(reloadAppAsync).mockResolvedValue()
  const zone = jest.spyOn(deviceLocales, 'getCalendarTimeZone').mockReturnValue('Europe/Berlin')
  let emitAppState = (_state: AppStateValue) => {}
  jest.spyOn(appState, 'subscribe').mockImplementation(listener => {
    emitAppState = listener
    return () => {}
  })
  reloadOnTimeZoneChange()
  emitAppState('active')
  zone.mockReturnValue('America/New_York')
  const stopAsking = askBeforeUnload(() => true)
  emitAppState('active')
  stopAsking()
  emitAppState('background')
  expect(reload).not.toHaveBeenCalled()
  emitAppState('active')
  expect(reload).toHaveBeenCalledTimes(1)
})
