import {showErrorAlert} from '@/auth/api/showErrorAlert'
import {useAuth} from '@/auth/AuthProvider'
import {
  describePushRegistrationFailure,
  registerCurrentDeviceForPush,
  unregisterCurrentPushDevice,
} from '@/notifications/push/pushRegistration'
import {showAlert} from '@/platform/alerts'
import {useSingleFlight} from '@/ui/useSingleFlight'
import {settingsCopy} from './copy'
import type {AccountSettings} from './useAccountSettings'

/**
 * The "all" and "push" switches, which also register or unregister this device for push
 * notifications.
 */
export function useNotificationSwitches({settings, patchSettings, loadSettings}: AccountSettings) {
  const {apiFetch, fingerprint} = useAuth()
  const {isBusy, run} = useSingleFlight()

  const unregisterDevice = () => unregisterCurrentPushDevice(apiFetch).catch(() => {})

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
      showErrorAlert(misc.pushEnableFailed, error, misc.tryAgain)
    }
  }

  return {
    isBusy,
    onAllNotificationsChange: (isOn: boolean) =>
      run(async () => {
        if (!isOn && settings.pwaNotificationsEnabled) await unregisterDevice()
        await patchSettings(
          isOn
            ? {notificationsEnabled: true}
            : {notificationsEnabled: false, pwaNotificationsEnabled: false},
        )
      }),
    onPushNotificationsChange: (isOn: boolean) =>
      run(async () => {
        await (isOn ? registerForPush() : unregisterDevice())
        // Registration changes the settings on the service, so reload them.
        await loadSettings()
      }),
  }
}
