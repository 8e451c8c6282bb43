import * as ExpoHaptics from 'expo-haptics'
import type {Haptics} from './types'

/** Ignores errors, because devices without a vibration motor reject. */
const ignoreErrors = (effect: Promise<void>) => void effect.catch(() => {})

const android = (effect: ExpoHaptics.AndroidHaptics) =>
  ignoreErrors(ExpoHaptics.performAndroidHapticsAsync(effect))

export const haptics: Haptics = {
  selection: () => ignoreErrors(ExpoHaptics.selectionAsync()),
  lightImpact: () => ignoreErrors(ExpoHaptics.impactAsync(ExpoHaptics.ImpactFeedbackStyle.Light)),
  mediumImpact: () => ignoreErrors(ExpoHaptics.impactAsync(ExpoHaptics.ImpactFeedbackStyle.Medium)),
  success: () =>
    ignoreErrors(ExpoHaptics.notificationAsync(ExpoHaptics.NotificationFeedbackType.Success)),
  error: () =>
    ignoreErrors(ExpoHaptics.notificationAsync(ExpoHaptics.NotificationFeedbackType.Error)),
  keyPress: () => android(ExpoHaptics.AndroidHaptics.Keyboard_Tap),
  confirm: () => android(ExpoHaptics.AndroidHaptics.Confirm),
  reject: () => android(ExpoHaptics.AndroidHaptics.Reject),
}
