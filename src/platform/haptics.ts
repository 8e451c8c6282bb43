import * as ExpoHaptics from 'expo-haptics'
import type {Haptics} from './types'

/** A device without a vibration motor refuses; nobody needs to know. */
const quietly = (effect: Promise<void>) => void effect.catch(() => {})

const android = (effect: ExpoHaptics.AndroidHaptics) =>
  quietly(ExpoHaptics.performAndroidHapticsAsync(effect))

export const haptics: Haptics = {
  selection: () => quietly(ExpoHaptics.selectionAsync()),
  lightImpact: () => quietly(ExpoHaptics.impactAsync(ExpoHaptics.ImpactFeedbackStyle.Light)),
  mediumImpact: () => quietly(ExpoHaptics.impactAsync(ExpoHaptics.ImpactFeedbackStyle.Medium)),
  success: () =>
    quietly(ExpoHaptics.notificationAsync(ExpoHaptics.NotificationFeedbackType.Success)),
  error: () => quietly(ExpoHaptics.notificationAsync(ExpoHaptics.NotificationFeedbackType.Error)),
  keyPress: () => android(ExpoHaptics.AndroidHaptics.Keyboard_Tap),
  confirm: () => android(ExpoHaptics.AndroidHaptics.Confirm),
  reject: () => android(ExpoHaptics.AndroidHaptics.Reject),
}
