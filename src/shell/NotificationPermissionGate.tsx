import {usePathname} from 'expo-router'
import {useEffect, useRef, useState} from 'react'
import {useAuth} from '@/auth/AuthProvider'
import {useAiConsent} from '@/auth/consent/context'
import {
  getPushPromptState,
  shouldPromptForPush,
  savePushPromptAnswered,
} from '@/notifications/push/pushPrompt'
import {useFirstEntryPermissionFlow} from '@/onboarding/FirstEntryPermissionFlowProvider'
import {useOnboarding} from '@/onboarding/OnboardingProvider'
import {analytics} from '@/platform/analytics/analytics'
import {useSettingsSheet} from '@/settings/SettingsSheetProvider'
import {lazyComponent} from '@/ui/lazyComponent'

const NotificationPermissionSheet = lazyComponent(
  () => import('./NotificationPermissionSheet'),
  'NotificationPermissionSheet',
)

/** Asks a signed-in user once for the notification permission, after all other first prompts. */
export function NotificationPermissionGate() {
  const {apiFetch, fingerprint, isAuthenticated, user, ...auth} = useAuth()
  const {isFirstEntryPermissionFlowActive} = useFirstEntryPermissionFlow()
  const {shouldSuppressPrompts} = useOnboarding()
  const {isAwaitingAiConsent} = useAiConsent()
  const {isSettingsOpen} = useSettingsSheet()
  const path = usePathname()
  const userId = isAuthenticated ? user?.id : undefined
  const state = getPushPromptState({
    ...auth,
    isSignedIn: userId !== undefined,
    isFirstEntryActive: isFirstEntryPermissionFlowActive,
    shouldSuppressPrompts,
    isAwaitingAiConsent,
    isSettingsOpen,
    path,
  })

  const [isVisible, setVisible] = useState(false)
  /** ID of the user for whom the check is done; undefined after the session was unavailable. */
  const checkedUserId = useRef<string>(undefined)
  if (isVisible && (state === 'away' || state === 'withdrawn')) setVisible(false)

  useEffect(() => {
    if (state === 'away') checkedUserId.current = undefined
    if (state !== 'free' || !userId || checkedUserId.current === userId) return
    let isStale = false
    shouldPromptForPush(apiFetch, userId).then(
      shouldPrompt => {
        if (isStale) return
        checkedUserId.current = userId
        if (!shouldPrompt) return
        setVisible(true)
        analytics.capture('notification permission prompted')
      },
      // Retried when the state or route changes.
      () => {},
    )
    return () => void (isStale = true)
  }, [apiFetch, path, state, userId])

  function dismiss() {
    setVisible(false)
    if (!userId) return
    savePushPromptAnswered(userId).then(
      () => analytics.capture('notification permission dismissed'),
      // If saving fails, the prompt appears again after a restart.
      () => {},
    )
  }
  return (
    <NotificationPermissionSheet
      visible={isVisible}
      userId={userId}
      apiFetch={apiFetch}
      fingerprint={fingerprint}
      onClose={dismiss}
      onAnswered={() => setVisible(false)}
    />
  )
}
