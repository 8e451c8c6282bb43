import {systemCopy} from '@/i18n/systemCopy'
import {en} from '@/i18n/systemCopy/en'
import {es} from '@/i18n/systemCopy/es'
import {ru} from '@/i18n/systemCopy/ru'

const METHODS = ['fingerprint', 'biometrics'] as const

/**
 * Translates the name of the biometric method. The session stores it in the device's language, but the
 * app's language may differ.
 */
export function biometricName(label: string): string {
  const method = METHODS.find(key => [ru, en, es].some(({auth}) => auth[key] === label))
  return method ? systemCopy.auth[method] : label
}
