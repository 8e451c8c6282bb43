import {tellFailure} from '@/auth/api/tellFailure'
import {useAuth} from '@/auth/AuthProvider'
import {
  describePushRegistrationFailure,
  registerCurrentDeviceForPush,
  unregisterCurrentPushDevice,
} from '@/notifications/push/pushRegistration'
import {showAlert} from '@/platform/alerts'
import {useOneAtATime} from '@/ui/useOneAtATime'
import {settingsCopy} from './copy'
import type {AccountSettings} from './useAccountSettings'

/** The two switches that also tell the service whether it reaches this device. */
export function useNotificationSwitches({settings, patchSettings, loadSettings}: AccountSettings) {
  const {apiFetch, fingerprint} = useAuth()
  const {isBusy, run} = useOneAtATime()

  async function endPush() {
    try {
      await unregisterCurrentPushDevice(apiFetch)
    } catch (error) {
      tellFailure(settingsCopy.misc.saveFailedTitle, error, settingsCopy.misc.tryAgain)
    }
  }

  async function registerForPush() {
    const {misc} = settingsCopy
    try {
      const result = await registerCurrentDeviceForPush({
        apiFetch,
        fingerprint,
        requestPermission: true,
      })
      if (result.status !== 'registered')
        showAlert(misc.pushEnableFailed, describePushRegistrationFailure(result))
    } catch (error) {
      tellFailure(misc.pushEnableFailed, error, misc.tryAgain)
    }
  }

  return {
    isBusy,
    onAllNotificationsChange: (isOn: boolean) =>
      run(async () => {
        // The settings that follow end it, too.
        if (!isOn && settings.pwaNotificationsEnabled)
          await unregisterCurrentPushDevice(apiFetch).catch(() => {})
        await patchSettings(
          isOn
            ? {notificationsEnabled: true}
            : {notificationsEnabled: false, pwaNotificationsEnabled: false},
        )
      }),
    onPushNotificationsChange: (isOn: boolean) =>
      run(async () => {
        await (isOn ? registerForPush() : endPush())
        // The registration writes the settings itself.
        await loadSettings()
      }),
  }
}
