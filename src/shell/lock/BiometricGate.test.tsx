import {render, screen} from '@testing-library/react-native'
import {useEffect} from 'react'
import {AuthContext} from '@/auth/AuthProvider'
import type {AuthContextValue} from '@/auth/types'
import {i18n} from '@/i18n/i18n'
import {OnboardingProvider} from '@/onboarding/OnboardingProvider'
import {ScreenFrame} from '../../../testing/ScreenFrame'
import {BiometricGate} from './BiometricGate'

let mockPath = '/invite/anna'
jest.mock('expo-router', () => ({usePathname: () => mockPath, router: {}}))

const lock: Partial<AuthContextValue> = {
  biometricLabel: 'Face ID',
  biometricUnlockError: 'none',
  pinUnlockError: 'none',
  pinUnlockRequired: true,
}

test('the app keeps its state while the lock comes and goes; a public page has none', async () => {
  i18n.setLanguage('en')
  let mounts = 0
  function App() {
    useEffect(() => {
      mounts += 1
    }, [])
    return null
  }
  const draw = (path: string) => {
    mockPath = path
    return (
      <ScreenFrame>
        <AuthContext value={{...lock} as AuthContextValue}>
          <OnboardingProvider>
            <BiometricGate>
              <App />
            </BiometricGate>
          </OnboardingProvider>
        </AuthContext>
      </ScreenFrame>
    )
  }
  const {rerender} = await render(draw('/invite/anna'))
  expect(screen.queryByText('Enter your PIN')).toBeNull()
  await rerender(draw('/tasks'))
  expect(screen.getByText('Enter your PIN')).toBeTruthy()
  expect(mounts).toBe(1)
})
