import {act, renderHook} from '@testing-library/react-native'
import type {ReactNode} from 'react'
import {AppState, type AppStateStatus} from 'react-native'
import {AuthContext} from '@/auth/AuthProvider'
import type {AuthContextValue} from '@/auth/types'
import {deletePersistedDrafts} from './draftPersistence'
import {useEditorForm} from './useEditorForm'

let mockIsSignedIn = true
jest.mock('@/auth/AuthProvider', () => ({
  ...jest.requireActual<object>('@/auth/AuthProvider'),
  isSomebodySignedIn: () => mockIsSignedIn,
}))

interface Form {
  title: string
  day: Date
}

const DAY = new Date(2025, 2, 9)
const rules = {
  keyOf: () => 'task:milk',
  fill: (day: Date): Form => ({title: 'Milk', day}),
  reduce: (form: Form, {typed}: {typed: string}) => ({...form, title: typed}),
  isChanged: (form: Form, filled: Form) => form.title !== filled.title,
}

async function open(userId: string, day = DAY) {
  mockIsSignedIn = true
  const wrapper = ({children}: {children: ReactNode}) => (
    <AuthContext value={{user: {id: userId}} as AuthContextValue}>{children}</AuthContext>
  )
  const {result, unmount, rerender} = await renderHook(
    (visible: boolean) => useEditorForm<Date, Form, {typed: string}>(visible, day, rules),
    {wrapper, initialProps: true},
  )
  return {editor: result, unmount, close: () => rerender(false)}
}

async function typeInto({editor}: Awaited<ReturnType<typeof open>>) {
  await act(async () => void editor.current.change({typed: 'Oat milk'}))
}

const endings = {
  'the session was ended elsewhere': async () => {
    const opened = await open('anna')
    await typeInto(opened)
    mockIsSignedIn = false
    await opened.unmount()
  },
  'Android took the screen down in the background': async () => {
    const opened = await open('anna')
    await typeInto(opened)
    AppState.currentState = 'background'
    await opened.unmount()
    AppState.currentState = 'active'
  },
  'Android ended the app in the background': async () => {
    const listeners: ((state: AppStateStatus) => void)[] = []
    jest.spyOn(AppState, 'addEventListener').mockImplementation((_type, listener) => {
      listeners.push(listener as (state: AppStateStatus) => void)
      return {remove() {}}
    })
    await typeInto(await open('anna'))
    // The app is terminated without further events.
    for (const tell of listeners) tell('background')
  },
}

test.each(Object.entries(endings))(
  'what was typed when %s waits for its account, and for no other',
  async (_when, typeAndEnd) => {
    await typeAndEnd()
    expect((await open('boris')).editor.current.form.title).toBe('Milk')
    const {editor, unmount} = await open('anna')
    expect(editor.current.form).toEqual({title: 'Oat milk', day: DAY})
    expect(editor.current.hasChanges()).toBe(true)
    await unmount()
    expect((await open('anna')).editor.current.form.title).toBe('Milk')
  },
)

test('drafts of a deleted account are not stored', async () => {
  const opened = await open('clara')
  await typeInto(opened)
  deletePersistedDrafts('clara')
  mockIsSignedIn = false
  await opened.unmount()
  expect((await open('clara')).editor.current.form.title).toBe('Milk')
})

test('a restored draft is merged with changes made on another device', async () => {
  await endings['the session was ended elsewhere']()
  const later = new Date(2025, 2, 12)
  const {editor, unmount} = await open('anna', later)
  expect(editor.current.form).toEqual({title: 'Oat milk', day: later})
  expect(editor.current.filled).toEqual({title: 'Milk', day: later})
  await unmount()
})

test('a form that closes in the background because its record was deleted or saved leaves no draft', async () => {
  const opened = await open('anna')
  await typeInto(opened)
  AppState.currentState = 'background'
  await opened.close()
  AppState.currentState = 'active'
  expect((await open('anna')).editor.current.form.title).toBe('Milk')
})
