import {useEffect, useEffectEvent, useState} from 'react'
import {getUserFacingMessage} from '@/auth/api/errors'
import {useAuth} from '@/auth/AuthProvider'
import {aiConsentCopyFor} from '@/auth/consent/aiConsentCopy'
import {useAiConsent} from '@/auth/consent/context'
import {i18n} from '@/i18n/i18n'
import {savePushPromptAnswered} from '@/notifications/push/pushPrompt'
import {registerCurrentDeviceForPush} from '@/notifications/push/pushRegistration'
import {analytics} from '@/platform/analytics/analytics'
import {useSingleFlight} from '@/ui/useSingleFlight'
import {useOnboarding} from '../OnboardingProvider'
import {firstEntryCopy} from './copy'
import type {SaveFirstEntryStep} from './firstEntry'
import type {FirstEntryFlow} from './flow'
import {PAGE} from './pages'
import type {GoToPage} from './usePager'

type StepStatus = Parameters<SaveFirstEntryStep>[1]

export interface FirstEntryProps {
  flow: FirstEntryFlow
  onSaveFirstEntryStep: SaveFirstEntryStep
  onCompleteAi: () => Promise<void>
  onCompleteNotifications: () => Promise<void>
  onCompleteBiometrics: () => Promise<void>
  onCompletePin: () => Promise<void>
  onComplete: () => Promise<void>
}

export const notificationStatusFromPushResult = (status: string) =>
  status === 'registered' ? 'enabled' : status === 'permission-denied' ? 'denied' : 'unavailable'

/**
 * Returns the actions of the pages' buttons. A choice is saved to the service before its step is completed,
 * so it can be retried after an error.
 */
export function useFirstEntryChoices(props: FirstEntryProps, goToPage: GoToPage) {
  const {flow, onSaveFirstEntryStep} = props
  const auth = useAuth()
  const consent = useAiConsent()
  const tutorial = useOnboarding()
  const [isBusy, setBusy] = useState(false)
  const [aiError, setAiError] = useState<string | null>(null)
  const [stepError, setStepError] = useState<string | null>(null)
  const {run} = useSingleFlight()

  const showStepError = (error: unknown) =>
    setStepError(getUserFacingMessage(error, firstEntryCopy.stepSaveFailed))

  /** Runs one choice at a time; further presses are ignored. */
  const runChoice = (work: () => Promise<void>) =>
    run(() => {
      setStepError(null)
      return work().catch(showStepError)
    })

  /** Runs a device request. Returns null on failure, which doesn't stop the flow. */
  async function requestFromDevice<Result>(request: () => Promise<Result>): Promise<Result | null> {
    setBusy(true)
    let result: Result | null = null
    try {
      result = await request()
    } catch (error) {
      console.warn('[First entry]', error)
    }
    setBusy(false)
    return result
  }

  async function decideAi(enabled: boolean): Promise<void> {
    if (consent.isAiConsentSaving) return
    setAiError(null)
    try {
      await consent.chooseOnboardingAiConsent(enabled)
      analytics.capture('first entry ai choice', {enabled})
      await props.onCompleteAi()
      goToPage(PAGE.notifications)
    } catch (error) {
      setAiError(getUserFacingMessage(error, aiConsentCopyFor(i18n.language).saveFailed))
    }
  }

  async function completeNotifications(status: StepStatus): Promise<void> {
    await onSaveFirstEntryStep('notifications', status)
    // Disables the separate notification prompt.
    if (auth.user) await savePushPromptAnswered(auth.user.id).catch(() => {})
    await props.onCompleteNotifications()
    goToPage(PAGE.biometrics)
  }

  async function completeBiometrics(status: StepStatus): Promise<void> {
    await onSaveFirstEntryStep('biometrics', status)
    await props.onCompleteBiometrics()
    goToPage(PAGE.pin)
  }

  const enableNotifications = () =>
    runChoice(async () => {
      if (flow.notificationsCompleted) return
      const {apiFetch, fingerprint} = auth
      const result = await requestFromDevice(() =>
        registerCurrentDeviceForPush({apiFetch, fingerprint, requestPermission: true}),
      )
      const status = notificationStatusFromPushResult(result?.status ?? '')
      analytics.capture(
        'first entry notification choice',
        result ? {enabled: status === 'enabled', result: status} : {enabled: true, result: 'error'},
      )
      await completeNotifications(status)
    })

  const skipNotifications = () =>
    runChoice(async () => {
      if (flow.notificationsCompleted) return
      await completeNotifications('skipped')
      analytics.capture('first entry notification choice', {enabled: false})
    })

  const enableBiometrics = () =>
    runChoice(async () => {
      if (flow.biometricsCompleted) return
      const enabled = await requestFromDevice(() =>
        auth.enableBiometricUnlock({showResultPrompt: false}),
      )
      if (enabled !== null) analytics.capture('first entry biometric choice', {enabled})
      const refusal = auth.biometricAvailability === 'unavailable' ? 'unavailable' : 'skipped'
      await completeBiometrics(enabled ? 'enabled' : refusal)
    })

  const skipBiometrics = () =>
    runChoice(async () => {
      if (flow.biometricsCompleted) return
      await auth.dismissBiometricSetupPrompt()
      await completeBiometrics('skipped')
      analytics.capture('first entry biometric choice', {enabled: false})
    })

  const skipUnavailableBiometrics = useEffectEvent(() =>
    completeBiometrics('unavailable').catch(showStepError),
  )
  const lacksBiometrics =
    flow.phase === 'biometrics' &&
    !flow.biometricsCompleted &&
    auth.biometricAvailability === 'unavailable'
  useEffect(() => {
    if (lacksBiometrics) void skipUnavailableBiometrics()
  }, [lacksBiometrics])

  /** Errors of `setPin` are shown by the PIN form. */
  async function finishPin(pin?: string): Promise<void> {
    await (pin === undefined ? auth.dismissPinSetupPrompt() : auth.setPin(pin))
    if (auth.user?.firstEntryOnboarding?.device?.pin !== undefined) {
      onSaveFirstEntryStep('pin', 'skipped').catch(() => {})
    }
    await props.onCompletePin()
    goToPage(PAGE.training)
  }

  const finishTraining = (show: boolean) =>
    runChoice(async () => {
      if (!flow.pinCompleted) return
      await onSaveFirstEntryStep('training', show ? 'show' : 'self_guided')
      if (show) {
        const {hasAiConsent} = consent
        await tutorial.resumeInitialOnboarding()
        await tutorial.restartOnboarding()
        if (hasAiConsent) tutorial.startGuide('smartCapture')
        analytics.capture('first entry training choice', {
          showTraining: true,
          aiEnabled: hasAiConsent,
        })
      } else {
        await tutorial.suppressInitialOnboarding()
        analytics.capture('first entry training choice', {showTraining: false})
      }
      await props.onComplete()
    })

  return {
    isBusy,
    /** Disables the buttons while the page is skipped automatically. */
    isBiometricsBusy:
      isBusy ||
      auth.biometricAvailability === 'checking' ||
      (lacksBiometrics && stepError === null),
    aiError,
    stepError,
    decideAi,
    enableNotifications,
    skipNotifications,
    enableBiometrics,
    skipBiometrics,
    finishPin,
    finishTraining,
  }
}
