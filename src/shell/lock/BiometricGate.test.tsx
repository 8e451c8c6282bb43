/*
 * Renders the gate with a partial auth state and a mocked path, then rerenders it with changed
 * values to imitate navigation, unlocking and signing out. The checks cover what lies below the
 * lock: the app must stay mounted, while its sheets and alerts must wait.
 */
import {render, screen} from '@testing-library/react-native'
import {type ReactNode, useEffect} from 'react'
import {AuthContext} from '@/auth/AuthProvider'
import type {AuthContextValue} from '@/auth/types'
import {i18n} from '@/i18n/i18n'
import {OnboardingProvider} from '@/onboarding/OnboardingProvider'
import {showOrQueueAlert} from '@/platform/alertQueue'
import {Sheet} from '@/ui/Sheet'
import {Text} from '@/ui/Text'
import {ScreenFrame} from '../../../testing/ScreenFrame'
import {BiometricGate} from './BiometricGate'

/**
 * Jest moves `jest.mock` above the imports and lets its factory use outer variables only if their
 * names start with `mock`. The path is read at each `usePathname` call, so assigning it before a
 * rerender acts as navigation.
 */
let mockPath = '/invite/anna'
jest.mock('expo-router', () => ({usePathname: () => mockPath, router: {}}))

const lock: Partial<AuthContextValue> = {
  biometricLabel: 'Face ID',
  biometricUnlockError: 'none',
  pinUnlockError: 'none',
  pinUnlockRequired: true,
}

const createScreen = (path: string, app: ReactNode, changes?: Partial<AuthContextValue>) => {
  mockPath = path
  return (
    <ScreenFrame>
      <AuthContext value={{...lock, ...changes} as AuthContextValue}>
        <OnboardingProvider>
          <BiometricGate>{app}</BiometricGate>
        </OnboardingProvider>
      </AuthContext>
    </ScreenFrame>
  )
}

test('the app stays mounted under the lock screen; public pages have no lock', async () => {
  i18n.setLanguage('en')
  // The effect runs once per mount, so a gate that remounted its children on the way from the
  // public page to the locked one would give 2.
  let mounts = 0
  function App() {
    useEffect(() => {
      mounts += 1
    }, [])
    return null
  }
  const {rerender} = await render(createScreen('/invite/anna', <App />))
  expect(screen.queryByText('Enter your PIN')).toBeNull()
  await rerender(createScreen('/tasks', <App />))
  expect(screen.getByText('Enter your PIN')).toBeTruthy()
  expect(mounts).toBe(1)
})

// A held alert is shown after unlocking but dropped after signing out, as it was meant for the
// previous session.
test.each([
  ['the user has unlocked the app', true, ['Held']],
  ['the user has signed out', false, []],
])(
  'no sheet or alert appears above the lock screen until %s',
  async (_case, isAuthenticated, alerts) => {
    const shown: string[] = []
    const showAlert = (title: string) => showOrQueueAlert(() => shown.push(title))
    const sheet = (
      <Sheet visible onClose={() => {}}>
        <Text>Buy milk</Text>
      </Sheet>
    )
    const {rerender} = await render(createScreen('/activity', sheet))
    showAlert('Held')
    expect(screen.queryByText('Buy milk')).toBeNull()
    expect(shown).toEqual([])

    await rerender(createScreen('/activity', sheet, {pinUnlockRequired: false, isAuthenticated}))
    expect(screen.getByText('Buy milk')).toBeTruthy()
    expect(shown).toEqual(alerts)
    // In both cases the queue is running again, so a new alert appears at once.
    showAlert('Next')
    expect(shown.at(-1)).toBe('Next')
  },
)
