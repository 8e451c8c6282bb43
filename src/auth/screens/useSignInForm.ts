import {useState} from 'react'
import {analytics} from '@/platform/analytics/analytics'
import {deviceCrypto} from '@/platform/crypto'
import {useSingleFlight} from '@/ui/useSingleFlight'
import {useAuth} from '../AuthProvider'
import type {OAuthProvider} from '../types'
import {generatePassword, getPasswordValidationReason, type PasswordErrorCode} from './password'
import {
  type AuthMode,
  type SignInErrorCode,
  getSignInErrorCode,
  getRegistrationFailureReason,
  isUnverifiedEmailError,
} from './signInForm'

type SignInError =
  | 'loginFailed'
  | 'registerFailed'
  | 'emailSendFailed'
  | SignInErrorCode
  | PasswordErrorCode

/** State and actions of the sign-in screen. Nothing is persisted. */
export function useSignInForm() {
  const session = useAuth()
  const [mode, setMode] = useState<AuthMode>('options')
  const [emailText, setEmailText] = useState('')
  const [password, setPassword] = useState('')
  const [name, setName] = useState('')
  const [isPasswordShown, setPasswordShown] = useState(false)
  const signingIn = useSingleFlight()
  const resending = useSingleFlight()
  const [activeProvider, setActiveProvider] = useState<OAuthProvider | null>(null)
  const [error, setError] = useState<SignInError | null>(null)
  const [isEmailSent, setEmailSent] = useState(false)
  const [isAccepted, setAccepted] = useState(false)
  const [isConsentMissing, setConsentMissing] = useState(false)
  const email = emailText.trim()

  function clearMessages() {
    setError(null)
    setEmailSent(false)
  }

  function open(next: AuthMode) {
    setMode(next)
    clearMessages()
  }

  /** Runs the action if the terms are accepted, otherwise shows that they must be. */
  function withConsent(action: () => void) {
    if (isAccepted) action()
    else setConsentMissing(true)
  }

  async function signInWith(provider: OAuthProvider) {
    setActiveProvider(provider)
    analytics.capture('authentication started', {method: provider})
    try {
      await session.startOAuthLogin(provider)
    } catch {
      // The session sets `lastAuthError`, which the screen shows.
      analytics.capture('authentication failed', {method: provider})
    } finally {
      setActiveProvider(null)
    }
  }

  async function signInByEmail() {
    clearMessages()
    analytics.capture('authentication started', {method: 'email'})
    try {
      await session.loginWithEmail(email, password)
      analytics.capture('authentication completed', {method: 'email'})
    } catch (failure) {
      analytics.capture('authentication failed', {method: 'email'})
      if (isUnverifiedEmailError(failure)) setMode('unverifiedEmail')
      else setError(getSignInErrorCode(failure))
    }
  }

  async function register() {
    clearMessages()
    const reason = getPasswordValidationReason(password)
    if (reason) {
      analytics.capture('registration validation failed', {field: 'password', reason})
      setError(reason)
      return
    }
    analytics.capture('registration started', {method: 'email'})
    try {
      const reply = await session.registerWithEmail({email, password, name})
      setEmailText(reply?.email || email)
      setPassword('')
      setPasswordShown(false)
      open('verifyEmail')
      analytics.capture('registration completed', {method: 'email'})
    } catch (failure) {
      analytics.capture('registration failed', {
        method: 'email',
        reason: getRegistrationFailureReason(failure),
      })
      setError('registerFailed')
    }
  }

  async function resendEmail() {
    clearMessages()
    analytics.capture('email verification resend started')
    try {
      await session.resendEmailVerification(email)
      analytics.capture('email verification resend completed')
      setEmailSent(true)
    } catch (failure) {
      analytics.capture('email verification resend failed', {
        reason: getRegistrationFailureReason(failure),
      })
      setError('emailSendFailed')
    }
  }

  return {
    mode,
    email,
    emailText,
    setEmailText,
    password,
    setPassword,
    name,
    setName,
    isPasswordShown,
    togglePassword: () => setPasswordShown(shown => !shown),
    isBusy: signingIn.isBusy,
    isResending: resending.isBusy,
    activeProvider,
    error,
    sessionError: session.lastAuthError,
    isEmailSent,
    isAccepted,
    isConsentMissing,
    accept: (accepted: boolean) => {
      setAccepted(accepted)
      if (accepted) setConsentMissing(false)
    },
    canSubmit: !signingIn.isBusy && email !== '' && password !== '',
    startProvider: (provider: OAuthProvider) =>
      withConsent(() => void signingIn.run(() => signInWith(provider))),
    openEmailSignIn: () => withConsent(() => open('login')),
    switchForm: () =>
      withConsent(() => {
        if (mode !== 'register') analytics.capture('registration form opened', {method: 'email'})
        open(mode === 'register' ? 'login' : 'register')
      }),
    submit: () =>
      withConsent(() => void signingIn.run(mode === 'register' ? register : signInByEmail)),
    resend: () => void resending.run(resendEmail),
    generate: () => {
      setPassword(generatePassword(count => deviceCrypto.randomBytes(count)))
      setPasswordShown(true)
      setError(null)
    },
    backToOptions: () => {
      open('options')
      setPassword('')
      setPasswordShown(false)
    },
  }
}

export type SignInForm = ReturnType<typeof useSignInForm>
