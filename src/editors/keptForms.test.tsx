import {act, renderHook} from '@testing-library/react-native'
import type {ReactNode} from 'react'
import {AuthContext} from '@/auth/AuthProvider'
import type {AuthContextValue} from '@/auth/types'
import {useEditorForm} from './useEditorForm'

let mockIsSignedIn = true
jest.mock('@/auth/AuthProvider', () => ({
  ...jest.requireActual<object>('@/auth/AuthProvider'),
  isSomebodySignedIn: () => mockIsSignedIn,
}))

const rules = {
  keyOf: (title: string) => title,
  fill: (title: string) => title,
  reduce: (_form: string, {typed}: {typed: string}) => typed,
  isChanged: (form: string, filled: string) => form !== filled,
}

async function open(userId: string) {
  mockIsSignedIn = true
  const wrapper = ({children}: {children: ReactNode}) => (
    <AuthContext value={{user: {id: userId}} as AuthContextValue}>{children}</AuthContext>
  )
  return renderHook(() => useEditorForm<string, string, {typed: string}>(true, 'Milk', rules), {
    wrapper,
  })
}

async function typeAndLeave(endsSession: boolean) {
  const {result, unmount} = await open('anna')
  await act(async () => void result.current.change({typed: 'Oat milk'}))
  mockIsSignedIn = !endsSession
  await unmount()
}

test('what was typed when the session ended waits for its account, and for no other', async () => {
  await typeAndLeave(true)
  expect((await open('boris')).result.current.form).toBe('Milk')
  const {result} = await open('anna')
  expect([result.current.form, result.current.hasChanges()]).toEqual(['Oat milk', true])
})

test('a form that was given up is filled afresh', async () => {
  await typeAndLeave(false)
  expect((await open('anna')).result.current.form).toBe('Milk')
})
