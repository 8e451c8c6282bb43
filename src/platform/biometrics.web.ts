import type {BiometricKind, Biometrics} from './types'
import {getTestStub} from './testStubs.web'

/**
 * A browser page has no fingerprint reader. `tandeoTestStubs.biometrics` on the window steers this one:
 * {hardware, enrolled, kinds, result}; without it the device has no reader.
 */
interface BiometricsStub {
  hardware?: boolean
  enrolled?: boolean
  kinds?: BiometricKind[]
  /** "success", or the code of the failure. */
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
