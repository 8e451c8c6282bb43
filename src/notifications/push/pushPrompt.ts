import {isRecord} from '@/auth/api/errors'
import {isAuthRoute, isPublicRoute} from '@/auth/postAuthRedirect'
import type {ApiFetch, DeviceLockState} from '@/auth/types'
import {keyValueStore} from '@/platform/keyValue'
import {getNotificationsApi} from '../presentation'

export interface PushPromptConditions extends Pick<
  DeviceLockState,
  | 'biometricAvailability'
  | 'biometricEnabled'
  | 'biometricPromptDismissed'
  | 'biometricSetupPromptVisible'
  | 'biometricUnlockRequired'
  | 'isBiometricAuthenticating'
  | 'pinSetupPromptVisible'
> {
  isSignedIn: boolean
  isBootstrapping: boolean
  isFirstEntryActive: boolean
  /** True while the tutorial is active. */
  shouldSuppressPrompts: boolean
  isAwaitingAiConsent: boolean
  isSettingsOpen: boolean
  path: string
}

/**
 * "away": the prompt closes and can open again after the next sign-in or unlock. "withdrawn": other
 * initial prompts replace it. "waiting": it can't open now, but stays if it is open. "free": it can
 * open.
 */
type PushPromptState = 'away' | 'withdrawn' | 'waiting' | 'free'

export function getPushPromptState(facts: PushPromptConditions): PushPromptState {
  if (!facts.isSignedIn) return 'away'
  if (facts.isFirstEntryActive || facts.shouldSuppressPrompts || facts.isAwaitingAiConsent) {
    return 'withdrawn'
  }
  const isBiometricQuestionSettled =
    facts.biometricEnabled ||
    facts.biometricPromptDismissed ||
    facts.biometricAvailability === 'unavailable'
  const isBusy =
    facts.isBootstrapping ||
    facts.biometricSetupPromptVisible ||
    facts.biometricUnlockRequired ||
    facts.isBiometricAuthenticating ||
    facts.pinSetupPromptVisible ||
    facts.isSettingsOpen
  const isElsewhere = isAuthRoute(facts.path) || isPublicRoute(facts.path)
  return isBusy || !isBiometricQuestionSettled || isElsewhere ? 'waiting' : 'free'
}

const answeredKey = (userId: string) => `tandeo.mobile.push.prompt_dismissed.${userId}`

/** Stores that the user has answered, because each user is asked only once per device. */
export const savePushPromptAnswered = (userId: string) =>
  keyValueStore.setItem(answeredKey(userId), 'true')

/**
 * Returns whether to ask the user: push is supported, the user hasn't decided yet, and no phone is
 * registered.
 */
export async function shouldPromptForPush(apiFetch: ApiFetch, userId: string): Promise<boolean> {
  if ((await keyValueStore.getItem(answeredKey(userId))) === 'true') return false
  if (!(await getNotificationsApi())) return false
  const settings = await apiFetch('/user-settings')
  const {notificationsEnabled, pwaSettings} = isRecord(settings) ? settings : {}
  const phone = isRecord(pwaSettings) ? pwaSettings.mobile : undefined
  return notificationsEnabled !== false && !(isRecord(phone) && phone.enabled)
}
