import {act, renderHook} from '@testing-library/react-native'
import type {ReactNode} from 'react'
import {setTimeZone} from '../../testing/timeZone'
import {AuthContext} from '@/auth/AuthProvider'
import type {AuthContextValue} from '@/auth/types'
import {MINUTE_MS} from '@/i18n/units'
import {deviceLocales} from '@/platform/locales'
import {useEditorForm} from './useEditorForm'

const rules = {
  keyOf: () => 'new',
  fill: () => ({day: new Date(2027, 2, 11), at: new Date(2027, 2, 11, 15)}),
  reduce: (form: {day: Date; at: Date}) => form,
  isChanged: () => false,
}
const wrapper = ({children}: {children: ReactNode}) => (
  <AuthContext value={{user: null} as AuthContextValue}>{children}</AuthContext>
)

beforeEach(() => jest.useFakeTimers())
afterEach(() => jest.useRealTimers())

test('a form that is open during a change of time zone keeps its day and its moment', async () => {
  const zone = jest.spyOn(deviceLocales, 'getCalendarTimeZone').mockReturnValue('Europe/Berlin')
  const leave = setTimeZone('Europe/Berlin')
  const {result} = await renderHook(() => useEditorForm(true, null, rules), {wrapper})
  leave()
  const goHome = setTimeZone('America/Los_Angeles')
  zone.mockReturnValue('America/Los_Angeles')
  await act(async () => jest.advanceTimersByTime(2 * MINUTE_MS))
  const {day, at} = result.current.form
  expect([day, at]).toEqual([new Date(2027, 2, 11), new Date(2027, 2, 11, 6)])
  goHome()
})
