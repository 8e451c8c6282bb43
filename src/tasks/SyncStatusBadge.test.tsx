import {fireEvent, render, screen} from '@testing-library/react-native'
import type {SyncStatus} from '@/data/types'
import {SyncStatusBadge, type SyncStatusBadgeProps} from './SyncStatusBadge'

const onPress = jest.fn()
const show = (status: SyncStatus, message = '', props: SyncStatusBadgeProps = {}) =>
  render(<SyncStatusBadge sync={{status, message, updatedAt: ''}} onPress={onPress} {...props} />)

beforeEach(() => jest.clearAllMocks())

test('only failures and conflicts are shown, unless transient states are requested', async () => {
  for (const status of ['synced', 'syncing', 'local'] as const) {
    await show(status)
    expect(screen.toJSON()).toBeNull()
  }
  await show('syncing', '', {showTransient: true})
  expect(screen.getByText('Syncing')).toBeTruthy()
  await show('failed')
  expect(screen.getByText('Sync failed')).toBeTruthy()
  await show('failed', 'The project is full.')
  expect(screen.getByText('The project is full.')).toBeTruthy()
  expect(screen.queryByRole('button')).toBeNull()
})

test('a conflict is a button if it has an onPress handler', async () => {
  await show('conflict', '', {compact: true})
  await fireEvent.press(screen.getByRole('button', {name: 'Changes need review'}))
  expect(onPress).toHaveBeenCalledTimes(1)
  await show('conflict', '', {onPress: undefined})
  expect(screen.queryByRole('button')).toBeNull()
})
