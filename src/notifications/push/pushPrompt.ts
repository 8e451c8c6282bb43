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
  /** The tutorial runs. */
  shouldSuppressPrompts: boolean
  isAwaitingAiConsent: boolean
  isSettingsOpen: boolean
  path: string
}

/**
 * "away": the question goes and may come again after the next sign-in or unlock; "withdrawn": other
 * first questions take its place; "waiting": not now, but one that is there stays; "free": it may come.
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

/** Each user is asked once on this device, here or at the first entry. */
export const savePushPromptAnswered = (userId: string) =>
  keyValueStore.setItem(answeredKey(userId), 'true')

/** Whether there is something to ask: push is possible, not decided, and no phone has it yet. */
export async function shouldPromptForPush(apiFetch: ApiFetch, userId: string): Promise<boolean> {
  if ((await keyValueStore.getItem(answeredKey(userId))) === 'true') return false
  if (!(await getNotificationsApi())) return false
  const settings = await apiFetch('/user-settings')
  const {notificationsEnabled, pwaSettings} = isRecord(settings) ? settings : {}
  const phone = isRecord(pwaSettings) ? pwaSettings.mobile : undefined
  return notificationsEnabled !== false && !(isRecord(phone) && phone.enabled)
}
