import {act, fireEvent, render, screen, waitFor} from '@testing-library/react-native'
import {type ReactNode, type Ref, useEffect, useImperativeHandle, useRef} from 'react'
import {DeviceEventEmitter} from 'react-native'
import {AuthContext} from '@/auth/AuthProvider'
import {AiConsentProvider} from '@/auth/consent/AiConsentProvider'
import {ApiError} from '@/auth/api/errors'
import type {AuthContextValue} from '@/auth/types'
import {DataContext, type DataContextValue} from '@/data/context'
import {i18n} from '@/i18n/i18n'
import {OnboardingProvider} from '@/onboarding/OnboardingProvider'
import {ScreenFrame} from '../../testing/ScreenFrame'
import {preloadAllComponents} from '@/ui/lazyComponent'
import {SettingsSheetHost} from './SettingsSheetHost'
import {SettingsSheetProvider} from './SettingsSheetProvider'
import type {SettingsPanelId} from './types'
import {useSettingsDeepLink} from './useSettingsDeepLink'

beforeAll(() => preloadAllComponents(async () => {}))

const mockSteps: string[] = []
let mockPath = '/'
let mockConnect = () => {}

jest.mock('expo-router', () => ({
  usePathname: () => mockPath,
  useRouter: () => ({
    canGoBack: () => false,
    replace: (route: string) => mockSteps.push(`to ${route}`),
  }),
  router: {},
}))
jest.mock('@/auth/AuthProvider', () => ({
  ...jest.requireActual<object>('@/auth/AuthProvider'),
  syncDeviceSettings: async () => 'en',
}))
/** Presses the alert's last button. */
jest.mock('@/platform/alerts', () => ({
  showAlert: (title: string, message?: string, buttons: {onPress?: () => void}[] = []) => {
    mockSteps.push(`${title}: ${message}`)
    buttons.at(-1)?.onPress?.()
  },
}))
jest.mock('@gorhom/bottom-sheet', () => jest.requireActual('@gorhom/bottom-sheet/mock'))
jest.mock('@/ui/BottomSheet', () => ({BottomSheet: MockBottomSheet}))

interface SheetProps {
  ref: Ref<{close: () => void}>
  visible: boolean
  onClose: () => void
  onDismissed: () => void
  children: ReactNode
}

/** Closes asynchronously, like the real sheet. */
function MockBottomSheet({ref, visible, onClose, onDismissed, children}: SheetProps) {
  const wasVisible = useRef(false)
  useImperativeHandle(ref, () => ({
    close: () =>
      setTimeout(() => {
        mockSteps.push('sheet gone')
        wasVisible.current = false
        onClose()
        onDismissed()
      }),
  }))
  useEffect(() => {
    if (!visible && wasVisible.current) onDismissed()
    wasVisible.current = visible
  })
  return visible && children
}

const anna = {id: 'anna', email: 'anna@tandeo.example', name: 'Anna', aiProcessingEnabled: true}

const session = (changes: Partial<AuthContextValue> = {}): Partial<AuthContextValue> => ({
  user: anna,
  isAuthenticated: true,
  isBootstrapping: false,
  biometricAvailability: 'available',
  biometricLabel: 'fingerprint',
  apiFetch: async path =>
    path === '/users/me' ? anna : path === '/auth/sessions' ? [] : {lang: 'en'},
  logout: async () => void mockSteps.push('signed out'),
  refreshUser: async () => true,
  ...changes,
})

const step = (name: string) => async () => void mockSteps.push(name)
const data = {
  pauseAccountDataSync: step('data held'),
  resetAccountData: step('data deleted'),
  resumeAccountDataSync: step('data resumed'),
  subscribeRealtime: (event: string, listener: () => void) => {
    if (event === 'connect') mockConnect = listener
    return () => {}
  },
} as unknown as DataContextValue
const store = {get: () => data, subscribe: () => () => {}}

function Opened({panel}: {panel?: SettingsPanelId}) {
  useSettingsDeepLink({panel})
  return null
}

const app = (auth: Partial<AuthContextValue>, panel?: SettingsPanelId) => (
  <ScreenFrame>
    <AuthContext value={auth as AuthContextValue}>
      <AiConsentProvider>
        <OnboardingProvider>
          <DataContext value={store}>
            <SettingsSheetProvider>
              <Opened panel={panel} />
              <SettingsSheetHost />
            </SettingsSheetProvider>
          </DataContext>
        </OnboardingProvider>
      </AiConsentProvider>
    </AuthContext>
  </ScreenFrame>
)

const press = (name: string | RegExp, role = 'button') =>
  act(async () => {
    await fireEvent.press(screen.getByRole(role, {name}))
  })

beforeEach(() => {
  mockSteps.length = 0
  mockPath = '/'
  i18n.setLanguage('en')
})

test('signing out asks for confirmation, then waits until the settings are closed', async () => {
  mockPath = '/settings'
  await render(app(session()))
  await press('Sign out')
  await press('Stay')
  expect(screen.queryByText('Sign out?')).toBeNull()

  await press('Sign out')
  const confirm = screen.getAllByRole('button', {name: 'Sign out'}).at(-1)!
  await act(async () => {
    await fireEvent.press(confirm)
    await fireEvent.press(confirm)
  })
  await waitFor(() => expect(mockSteps).toContain('signed out'))
  expect(mockSteps).toEqual(['sheet gone', 'to /', 'signed out'])
})

test.each([
  ['a PIN', true, 'PIN is enabled.', 'Change PIN', 'remove'],
  ['no PIN', false, 'PIN is not set.', 'Set PIN', 'set'],
])('with %s the row and its switch open the right form', async (_case, pinEnabled, ...rest) => {
  const [status, title, asked] = rest
  const auth = session({
    pinEnabled,
    showPinSetupPrompt: () => mockSteps.push('set'),
    disablePinUnlock: async () => void mockSteps.push('remove'),
  })
  await render(app(auth, 'security'))
  expect(screen.getByText(status)).toBeTruthy()
  await press(new RegExp(title))
  const control = screen.getByRole('switch', {name: title})
  await fireEvent.press(control)
  expect(mockSteps).toEqual(['set', asked])
  // The switch changes only after the form was submitted.
  expect(control.props.accessibilityState.checked).toBe(pinEnabled)
})

test.each([
  ['checking', null, 'Checking availability...', false],
  ['unavailable', 'notEnrolled', 'Fingerprint is not set up on this device.', true],
  ['unavailable', 'noHardware', 'Fingerprint is unavailable on this device.', false],
] as const)('biometrics: %s, %s', async (availability, reason, status, canOpenSettings) => {
  const auth = session({
    biometricEnabled: true,
    biometricAvailability: availability,
    biometricUnavailableReason: reason,
  })
  await render(app(auth, 'security'))
  expect(screen.getByText(status)).toBeTruthy()
  const control = screen.getByRole('switch', {name: 'Unlock with fingerprint'})
  expect(control).not.toBeChecked()
  expect(control).toBeDisabled()
  expect(screen.queryByRole('button', {name: 'Open settings'}) !== null).toBe(canOpenSettings)
})

test.each([
  ['a message from the service', new ApiError(422, '…', {message: 'Try tomorrow'}), 'Try tomorrow'],
  ['an HTML error page', new ApiError(502, '<html>', '<html>'), 'Try again.'],
  ['no connection', new TypeError('Failed to fetch'), 'Try again.'],
])('if turning off AI features fails, the switch stays on: %s', async (_case, failure, message) => {
  const {apiFetch} = session()
  const auth = session({
    apiFetch: async (path, options) => {
      if (options?.method === 'PATCH') throw failure
      return apiFetch!(path)
    },
  })
  await render(app(auth, 'data'))
  const control = screen.getByRole('switch', {name: 'AI features'})
  await act(async () => {
    await fireEvent.press(control)
  })
  expect(mockSteps).toEqual([`AI features: ${message}`])
  expect(control).toBeChecked()
})

const deletingSession = (isRefused: boolean) => {
  const {apiFetch} = session()
  return session({
    beginAccountDeletion: () => void mockSteps.push('session hidden'),
    cancelAccountDeletion: () => void mockSteps.push('session back'),
    completeAccountDeletion: step('session ended'),
    apiFetch: async (path, options) => {
      if (options?.method !== 'DELETE') return apiFetch!(path)
      mockSteps.push(`DELETE ${path}`)
      if (isRefused) throw new ApiError(500, '…', {})
    },
  })
}

test.each([
  [
    'Delete account',
    true,
    ['data held', 'session hidden', 'DELETE /account', 'session back', 'data resumed'],
    'Could not complete the deletion. Try again.',
  ],
  [
    'Delete all account data',
    true,
    ['data held', 'DELETE /account/data', 'data resumed'],
    'Could not complete the deletion. Try again.',
  ],
  [
    'Delete all account data',
    false,
    ['data held', 'DELETE /account/data', 'data deleted', 'data resumed'],
    'All account data has been deleted.',
  ],
])('%s, refused: %s', async (name, isRefused, steps, told) => {
  await render(app(deletingSession(isRefused), 'data'))
  await press(new RegExp(`^${name}`))
  expect(mockSteps.slice(1)).toEqual([...steps, `${name}: ${told}`])
})

test("a deleted account's data is removed from the device before the session ends", async () => {
  await render(app(deletingSession(false), 'data'))
  await press('Delete account')
  await waitFor(() => expect(mockSteps).toContain('session ended'))
  expect(mockSteps.slice(4)).toEqual([
    'Delete account: Account deleted.',
    'data deleted',
    'sheet gone',
    'session ended',
  ])
})

test('a language that could not be saved is rolled back', async () => {
  let fail = () => {}
  const {apiFetch} = session()
  const auth = session({
    apiFetch: (path, options) =>
      options?.method === 'PATCH'
        ? new Promise((_resolve, reject) => (fail = () => reject(new ApiError(500, '…', {}))))
        : apiFetch!(path),
  })
  await render(app(auth, 'language'))
  await press('Español', 'radio')
  expect(i18n.language).toBe('es')
  await act(async () => fail())
  expect(i18n.language).toBe('en')
  expect(screen.getByRole('radio', {name: 'English'})).toBeChecked()
})

test('a change that was saved shows no error when only the response was lost', async () => {
  let lang = 'en'
  const apiFetch: AuthContextValue['apiFetch'] = async (path, options) => {
    if (options?.method === 'PATCH') {
      ;({lang} = JSON.parse(options.body as string) as {lang: string})
      throw new TypeError('Failed to fetch')
    }
    return path === '/users/me' ? anna : {lang}
  }
  await render(app(session({apiFetch}), 'language'))
  await press('Español', 'radio')
  expect(screen.getByRole('radio', {name: 'Español'})).toBeChecked()
  expect(mockSteps).toEqual([])
})

test('a change reported as not saved appears when the connection is back, if it was applied', async () => {
  let lang = 'en'
  let isOffline = false
  const apiFetch: AuthContextValue['apiFetch'] = async (path, options) => {
    if (options?.method === 'PATCH') {
      ;({lang} = JSON.parse(options.body as string) as {lang: string})
      isOffline = true
    }
    if (isOffline) throw new TypeError('Failed to fetch')
    return path === '/users/me' ? anna : {lang}
  }
  await render(app(session({apiFetch}), 'language'))
  await press('Español', 'radio')
  expect(mockSteps).toEqual(['Could not save: Try again.'])
  isOffline = false
  await act(async () => mockConnect())
  await waitFor(() => expect(screen.getByRole('radio', {name: 'Español'})).toBeChecked())
})

test('after a failed save, "Saving" doesn’t wait until the settings are loaded again', async () => {
  const {apiFetch} = session()
  let isHanging = false
  const auth = session({
    async apiFetch(path, options) {
      if (options?.method === 'PATCH') {
        isHanging = true
        throw new ApiError(400, '…', {})
      }
      return isHanging ? new Promise(() => {}) : apiFetch!(path)
    },
  })
  await render(app(auth, 'language'))
  await press('Español', 'radio')
  expect(mockSteps).toEqual([expect.stringMatching(/^Could not save/)])
  expect(screen.queryByText(/^Saving/)).toBeNull()
})

test("a saved language that the app doesn't support leaves the texts in the current language", async () => {
  const user = {...anna, id: 'carl'}
  const apiFetch = async (path: string) => (path === '/users/me' ? user : {lang: 'de'})
  await render(app(session({user, apiFetch})))
  await press(/^App language/)
  expect(screen.getAllByRole('radio', {checked: false})).toHaveLength(3)
  expect(i18n.language).toBe('en')
})

test('the back button returns from a panel to the overview', async () => {
  await render(app(session(), 'language'))
  await act(async () => DeviceEventEmitter.emit('hardwareBackPress'))
  expect(screen.getByText('Sign out')).toBeTruthy()
})

test('settings that failed to load neither change the language nor show default values', async () => {
  const user = {...anna, id: 'boris'}
  const auth = session({user, apiFetch: () => Promise.reject(new TypeError('Failed to fetch'))})
  await render(app(auth))
  expect(screen.getByText('Could not load settings')).toBeTruthy()
  expect(i18n.language).toBe('en')
  expect(screen.queryByText(/09:00/)).toBeNull()
  await press(/^Notifications/)
  expect(screen.getAllByRole('radio').length).toBeGreaterThan(0)
  expect(screen.queryAllByRole('radio', {checked: true})).toEqual([])
})

test("signing out closes the settings, and the next sign-in doesn't reopen them", async () => {
  const {rerender} = await render(app(session()))
  expect(screen.getByText('Settings')).toBeTruthy()
  mockPath = '/auth'
  await rerender(app(session({isAuthenticated: false})))
  expect(screen.queryByText('Settings')).toBeNull()
  mockPath = '/'
  await rerender(app(session()))
  expect(screen.queryByText('Settings')).toBeNull()
})
