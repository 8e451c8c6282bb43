import {renderHook} from '@testing-library/react-native'
import type {ReactNode} from 'react'
import {travelTo} from '../../testing/timeZone'
import {AuthContext} from '@/auth/AuthProvider'
import type {AuthContextValue} from '@/auth/types'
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

test('a form that is open during a flight keeps its day, and its moment', async () => {
  const zone = jest.spyOn(deviceLocales, 'getCalendarTimeZone').mockReturnValue('Europe/Berlin')
  const leave = travelTo('Europe/Berlin')
  const {result, rerender} = await renderHook(() => useEditorForm(true, null, rules), {wrapper})
  leave()
  const goHome = travelTo('America/Los_Angeles')
  zone.mockReturnValue('America/Los_Angeles')
  await rerender(undefined)
  const {day, at} = result.current.form
  expect([day, at]).toEqual([new Date(2027, 2, 11), new Date(2027, 2, 11, 6)])
  goHome()
})
