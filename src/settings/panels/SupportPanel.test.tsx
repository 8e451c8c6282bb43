import {act, fireEvent, render, screen} from '@testing-library/react-native'
import type {ApiFetch} from '@/auth/types'
import {i18n} from '@/i18n/i18n'
import {ScreenFrame} from '../../../testing/ScreenFrame'
import {SupportPanel} from './SupportPanel'

jest.mock('@gorhom/bottom-sheet', () => jest.requireActual('@gorhom/bottom-sheet/mock'))

beforeAll(() => i18n.setLanguage('en'))

const LABEL = 'Message for the Tandeo team'

test('the draft survives closing the panel, and retries repeat the idempotency key', async () => {
  const keys: unknown[] = []
  let answer = (_reply: object) => {}
  const apiFetch: ApiFetch = async (_path, options) => {
    keys.push(new Headers(options?.headers).get('Idempotency-Key'))
    if (keys.length === 1) throw new TypeError('Failed to fetch')
    return new Promise(resolve => (answer = resolve))
  }
  const open = () => render(<SupportPanel apiFetch={apiFetch} />, {wrapper: ScreenFrame})
  const send = () => act(async () => fireEvent.press(screen.getByText('Send')))
  const succeed = () => act(async () => answer({success: true}))

  const first = await open()
  await fireEvent.changeText(screen.getByLabelText(LABEL), 'I miss a list')
  await first.unmount()
  const second = await open()
  expect(screen.getByDisplayValue('I miss a list')).toBeOnTheScreen()
  await send()
  await send()
  await second.unmount()
  await open()
  // The response arrives after the panel was closed.
  await succeed()
  await send()
  await succeed()
  expect(keys).toEqual([expect.any(String), keys[0], keys[0]])
  expect(screen.getByLabelText(LABEL).props.value).toBe('')
})
