import {act, renderHook} from '@testing-library/react-native'
import type {ReactNode} from 'react'
import {AuthContext} from '../AuthProvider'
import type {AuthContextValue} from '../types'
import {useSignOut} from './useSignOut'

test.each([
  ['stays open with a loading label during the sign-out', undefined, true],
  ['closes before onBeforeSessionExit runs', async () => {}, false],
])('the dialog %s', async (_case, onBeforeSessionExit, isVisible) => {
  const session = {logout: () => new Promise(() => {})} as unknown as AuthContextValue
  const {result} = await renderHook(() => useSignOut(onBeforeSessionExit), {
    wrapper: ({children}: {children: ReactNode}) => (
      <AuthContext value={session}>{children}</AuthContext>
    ),
  })
  await act(async () => result.current.ask())
  await act(async () => result.current.dialog.onConfirm())
  expect(result.current.dialog).toMatchObject({visible: isVisible, isLoading: true})
})
