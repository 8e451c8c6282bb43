import type {BiometricKind, Biometrics} from './types'
import {getTestStub} from './testStubs.web'

/**
 * Browsers have no biometric prompt, so this is unavailable unless a test sets `tandeoTestStubs.biometrics`
 * on the window: {hardware, enrolled, kinds, result}.
 */
interface BiometricsStub {
  hardware?: boolean
  enrolled?: boolean
  kinds?: BiometricKind[]
  /** "success" or an error code. */
  result?: string
}

const settings = () => getTestStub<BiometricsStub>('biometrics') ?? {}

export const biometrics: Biometrics = {
  hasHardware: async () => settings().hardware ?? false,
  isEnrolled: async () => settings().enrolled ?? false,
  supportedKinds: async () => settings().kinds ?? [],
  authenticate: async () => {
    const result = settings().result ?? 'success'
    return result === 'success' ? {success: true} : {success: false, error: result}
  },
}
