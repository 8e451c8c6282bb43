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

/** Asks a signed-in user once whether to allow notifications, after all other first questions. */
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
  /** For whom it has been settled since the session became usable whether to ask. */
  const settledFor = useRef<string>(undefined)
  if (isVisible && (state === 'away' || state === 'withdrawn')) setVisible(false)

  useEffect(() => {
    if (state === 'away') settledFor.current = undefined
    if (state !== 'free' || !userId || settledFor.current === userId) return
    let isOutdated = false
    shouldPromptForPush(apiFetch, userId).then(
      isOpen => {
        if (isOutdated) return
        settledFor.current = userId
        if (!isOpen) return
        setVisible(true)
        analytics.capture('notification permission prompted')
      },
      // Tried again with the next change.
      () => {},
    )
    return () => void (isOutdated = true)
  }, [apiFetch, path, state, userId])

  function dismiss() {
    setVisible(false)
    if (!userId) return
    savePushPromptAnswered(userId).then(
      () => analytics.capture('notification permission dismissed'),
      // Then the question comes again in a later run.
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
