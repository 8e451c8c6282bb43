import {act, fireEvent, render, screen} from '@testing-library/react-native'
import {i18n} from '@/i18n/i18n'
import {ScreenFrame} from '../../../testing/ScreenFrame'
import {AuthContext} from '../AuthProvider'
import type {AuthContextValue} from '../types'
import {VerifyEmailScreen} from './VerifyEmailScreen'

const mockRouter = {replace: jest.fn()}
jest.mock('expo-router', () => ({
  useLocalSearchParams: () => ({token: 'from the mail'}),
  useRouter: () => mockRouter,
  usePathname: () => '/verify-email',
  router: mockRouter,
}))

test('a link that was opened without a connection can be tried again where it is', async () => {
  i18n.setLanguage('en')
  let isOffline = true
  const confirmEmail = async () => {
    if (isOffline) throw new TypeError('Failed to fetch')
  }
  const session = {confirmEmail} as Partial<AuthContextValue> as AuthContextValue
  await render(
    <ScreenFrame>
      <AuthContext value={session}>
        <VerifyEmailScreen />
      </AuthContext>
    </ScreenFrame>,
  )
  expect(screen.getByText(/^Could not reach the server/)).toBeTruthy()
  isOffline = false
  await act(async () => {
    await fireEvent.press(screen.getByRole('button', {name: 'Try again'}))
  })
  expect(screen.getByText('Email verified')).toBeTruthy()
})
