import {reloadAppAsync} from 'expo'
import {appState} from './appState'
import {deviceLocales} from './locales'
import {reloadOnTimeZoneChange} from './timeZone'
import type {AppStateValue} from './types'
import {askBeforeUnload} from './unload'

jest.mock('expo', () => ({...jest.requireActual<object>('expo'), reloadAppAsync: jest.fn()}))

test('after a journey the app begins anew, once nothing typed would be lost', () => {
  const reload = jest.mocked(reloadAppAsync).mockResolvedValue()
  const zone = jest.spyOn(deviceLocales, 'getCalendarTimeZone').mockReturnValue('Europe/Berlin')
  let turn = (_state: AppStateValue) => {}
  jest.spyOn(appState, 'subscribe').mockImplementation(listener => {
    turn = listener
    return () => {}
  })
  reloadOnTimeZoneChange()
  turn('active')
  zone.mockReturnValue('America/New_York')
  const forget = askBeforeUnload(() => true)
  turn('active')
  forget()
  turn('background')
  expect(reload).not.toHaveBeenCalled()
  turn('active')
  expect(reload).toHaveBeenCalledTimes(1)
})
