import {act, fireEvent, render, screen} from '@testing-library/react-native'
import type {ApiFetch} from '@/auth/types'
import {i18n} from '@/i18n/i18n'
import {ScreenFrame} from '../../../testing/ScreenFrame'
import {SupportPanel} from './SupportPanel'

jest.mock('@gorhom/bottom-sheet', () => jest.requireActual('@gorhom/bottom-sheet/mock'))

beforeAll(() => i18n.setLanguage('en'))

const LABEL = 'Message for the Tandeo team'

test('a retry after a lost reply repeats the idempotency key', async () => {
  const keys: unknown[] = []
  const apiFetch: ApiFetch = async (_path, options) => {
    keys.push(new Headers(options?.headers).get('Idempotency-Key'))
    if (keys.length === 1) throw new TypeError('Failed to fetch')
    return {success: true}
  }
  await render(<SupportPanel apiFetch={apiFetch} />, {wrapper: ScreenFrame})
  const send = () => act(async () => fireEvent.press(screen.getByText('Send')))
  await fireEvent.changeText(screen.getByLabelText(LABEL), 'I miss a list')
  await send()
  expect(screen.getByDisplayValue('I miss a list')).toBeOnTheScreen()
  await send()
  expect(keys).toEqual([expect.any(String), keys[0]])
  expect(screen.getByLabelText(LABEL).props.value).toBe('')
})
