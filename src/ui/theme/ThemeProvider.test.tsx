/*
 * Runs the provider against the key-value store and reads its state through a probe that prints
 * preference and mode. 'system light' means that no stored preference has been applied, and
 * pressing the text chooses dark. A restart is imitated by unmounting and rendering again, so the
 * choice has to come back from the store.
 */
import {act, fireEvent, render, screen} from '@testing-library/react-native'
import {keyValueStore} from '@/platform/keyValue'
import {Text} from '../Text'
import {ThemeProvider, useTheme} from './ThemeProvider'

function Probe() {
  const {preference, mode, setPreference} = useTheme()
  return <Text onPress={() => setPreference('dark')}>{`${preference} ${mode}`}</Text>
}

const start = () =>
  render(
    <ThemeProvider>
      <Probe />
    </ThemeProvider>,
  )

const KEY = 'tandeo.theme.preference'

beforeEach(() => keyValueStore.removeItem(KEY))

test('a chosen theme is restored after a restart', async () => {
  const firstRun = await start()
  await fireEvent.press(screen.getByText('system light'))
  expect(screen.getByText('dark dark')).toBeTruthy()
  await firstRun.unmount()

  await start()
  // The stored value arrives asynchronously, so this query waits for it.
  expect(await screen.findByText('dark dark')).toBeTruthy()
})

test('an invalid stored value is ignored', async () => {
  // The check is case-sensitive, so 'Dark' is not a preference.
  await keyValueStore.setItem(KEY, 'Dark')
  await start()
  expect(screen.getByText('system light')).toBeTruthy()
})

test('a slow storage read doesn’t overwrite a newer choice', async () => {
  // Replaced immediately, because a promise runs its executor synchronously. Calling it later
  // completes the read.
  let answer = (_stored: string | null) => {}
  const slowRead = new Promise<string | null>(resolve => {
    answer = resolve
  })
  jest.spyOn(keyValueStore, 'getItem').mockReturnValueOnce(slowRead)
  await start()
  await fireEvent.press(screen.getByText('system light'))
  await act(async () => answer('light'))
  expect(screen.getByText('dark dark')).toBeTruthy()
})

test('useTheme outside the provider throws', async () => {
  jest.spyOn(console, 'error').mockImplementation(() => {})
  await expect(async () => render(<Probe />)).rejects.toThrow(
    'useTheme must be used inside ThemeProvider',
  )
})
