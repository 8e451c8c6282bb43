import {act, fireEvent, render, screen} from '@testing-library/react-native'
import {i18n} from '@/i18n/i18n'
import {ScreenFrame} from '../../../testing/ScreenFrame'
import {ApiError} from '../api/errors'
import {AuthContext} from '../AuthProvider'
import type {AuthContextValue} from '../types'
import {AuthScreen} from './AuthScreen'

const mockReported: unknown[][] = []
const mockCalls: unknown[][] = []

jest.mock('@/platform/analytics/analytics', () => ({
  analytics: {capture: (...event: unknown[]) => void mockReported.push(event)},
}))

/** Records each call and throws the next error in `failures`, if any. */
const failures: Error[] = []
const operation =
  (name: string, reply?: unknown) =>
  async (...values: unknown[]) => {
    mockCalls.push([name, ...values])
    const failure = failures.shift()
    if (failure) throw failure
    return reply
  }

const session = {
  lastAuthError: null,
  startOAuthLogin: operation('provider'),
  loginWithEmail: operation('login'),
  registerWithEmail: operation('register', {email: 'olga@service.example'}),
  resendEmailVerification: operation('resend'),
} as unknown as AuthContextValue

const press = (name: string) =>
  act(async () => {
    await fireEvent.press(screen.getByRole('button', {name}))
  })
const type = (label: string, text: string) =>
  act(async () => {
    await fireEvent.changeText(screen.getByLabelText(label), text)
  })
const accept = (accepted: boolean) =>
  act(async () => {
    await fireEvent(screen.getByTestId('auth-legal-consent-switch'), 'valueChange', accepted)
  })
const callout = () => screen.queryByTestId('auth-legal-consent-error')

beforeEach(async () => {
  mockReported.length = 0
  mockCalls.length = 0
  i18n.setLanguage('en')
  await render(
    <ScreenFrame>
      <AuthContext value={session}>
        <AuthScreen />
      </AuthContext>
    </ScreenFrame>,
  )
})

test('signing in requires accepting the terms first', async () => {
  await press('Sign in with Google')
  expect(callout()).toBeTruthy()
  await accept(true)
  expect(callout()).toBeNull()
  await accept(false)
  expect(callout()).toBeNull()
  await press('Sign in with email')
  expect(callout()).toBeTruthy()
  expect(screen.queryByLabelText('Password')).toBeNull()
  expect([...mockCalls, ...mockReported]).toEqual([])
})

test('analytics of signing up and in contain no personal data', async () => {
  const password = 'planted-secret-1'
  await accept(true)
  await press('Sign in with Google')
  await press('Sign in with email')
  await press('Register')
  await type('Name', 'Olga Planted')
  await type('Email', ' olga@planted.example ')
  await type('Password', 'planted')
  await press('Create account')
  expect(screen.getByText('Password must be at least 8 characters.')).toBeTruthy()
  await type('Password', password)
  failures.push(new ApiError(503, 'Out of order'))
  await press('Create account')
  expect(screen.getByText('Could not create the account. Try again.')).toBeTruthy()
  await press('Create account')
  expect(screen.getByText('olga@service.example')).toBeTruthy()

  failures.push(new TypeError('Network request failed'))
  await press('Resend the email')
  await press('Resend the email')
  expect(screen.getByText('Email sent. Check your inbox and follow the link.')).toBeTruthy()

  await press('Back to sign-in')
  await press('Sign in with email')
  await type('Password', password)
  failures.push(
    new ApiError(401, 'Wrong password', {message: 'Wrong password'}),
    new ApiError(401, 'Email NOT VERIFIED'),
  )
  await press('Sign in')
  expect(screen.getByText('Could not sign in. Check the email and password.')).toBeTruthy()
  await press('Sign in')
  expect(screen.getByText('Verify your email first to sign in.')).toBeTruthy()

  const account = {email: 'olga@planted.example', password, name: 'Olga Planted'}
  expect(mockCalls).toEqual([
    ['provider', 'google'],
    ['register', account],
    ['register', account],
    ['resend', 'olga@service.example'],
    ['resend', 'olga@service.example'],
    ['login', 'olga@service.example', password],
    ['login', 'olga@service.example', password],
  ])
  const email = {method: 'email'}
  expect(mockReported).toEqual([
    ['authentication started', {method: 'google'}],
    ['registration form opened', email],
    ['registration validation failed', {field: 'password', reason: 'too_short'}],
    ['registration started', email],
    ['registration failed', {...email, reason: 'server_error'}],
    ['registration started', email],
    ['registration completed', email],
    ['email verification resend started'],
    ['email verification resend failed', {reason: 'network_or_unknown'}],
    ['email verification resend started'],
    ['email verification resend completed'],
    ['authentication started', email],
    ['authentication failed', email],
    ['authentication started', email],
    ['authentication failed', email],
  ])
})
