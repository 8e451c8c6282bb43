import {systemCopy} from '@/i18n/systemCopy'
import {en} from '@/i18n/systemCopy/en'
import {es} from '@/i18n/systemCopy/es'
import {ru} from '@/i18n/systemCopy/ru'

const METHODS = ['fingerprint', 'biometrics'] as const

/**
 * The session names the device's method once, in the device's language. The settings may have
 * changed the language of the texts since.
 */
export function biometricName(label: string): string {
  const method = METHODS.find(key => [ru, en, es].some(({auth}) => auth[key] === label))
  return method ? systemCopy.auth[method] : label
}
