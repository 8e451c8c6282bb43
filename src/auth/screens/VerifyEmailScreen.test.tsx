import {fireEvent, render, screen} from '@testing-library/react-native'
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

test('a link opened offline shows an error and a way back to sign-in', async () => {
  i18n.setLanguage('en')
  const confirmEmail = () => Promise.reject(new TypeError('Failed to fetch'))
  const session = {confirmEmail} as Partial<AuthContextValue> as AuthContextValue
  await render(
    <ScreenFrame>
      <AuthContext value={session}>
        <VerifyEmailScreen />
      </AuthContext>
    </ScreenFrame>,
  )
  expect(screen.getByText('Something went wrong')).toBeTruthy()
  await fireEvent.press(screen.getByText('Back to sign-in'))
  expect(mockRouter.replace).toHaveBeenCalledWith('/auth')
})
