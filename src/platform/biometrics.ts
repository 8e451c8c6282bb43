import * as LocalAuthentication from 'expo-local-authentication'
import type {BiometricKind, Biometrics} from './types'

const kinds: Record<number, BiometricKind> = {
  [LocalAuthentication.AuthenticationType.FINGERPRINT]: 'fingerprint',
  [LocalAuthentication.AuthenticationType.FACIAL_RECOGNITION]: 'face',
  [LocalAuthentication.AuthenticationType.IRIS]: 'iris',
}

export const biometrics: Biometrics = {
  hasHardware: () => LocalAuthentication.hasHardwareAsync(),
  // Only strong biometrics: some phones unlock with a weaker face recognition, which our prompt doesn't
  // accept.
  isEnrolled: async () =>
    (await LocalAuthentication.getEnrolledLevelAsync()) ===
    LocalAuthentication.SecurityLevel.BIOMETRIC_STRONG,
  supportedKinds: async () =>
    (await LocalAuthentication.supportedAuthenticationTypesAsync()).flatMap(type => {
      const kind = kinds[type]
      return kind ? [kind] : []
    }),
  authenticate: async ({message, cancelLabel}) => {
    const result = await LocalAuthentication.authenticateAsync({
      promptMessage: message,
      cancelLabel,
      disableDeviceFallback: true,
      biometricsSecurityLevel: 'strong',
    })
    return result.success ? {success: true} : {success: false, error: result.error}
  },
}
