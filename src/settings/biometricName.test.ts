import {i18n} from '@/i18n/i18n'
import {biometricName} from './biometricName'
import {settingsCopy} from './copy'

test.each([
  ['fingerprint', 'Вход по отпечатку пальца'],
  ['datos biométricos', 'Вход по биометрии'],
  ['Face ID', 'Вход по Face ID'],
])('Russian settings on a phone that says “%s”', (label, title) => {
  i18n.setLanguage('ru')
  expect(settingsCopy.biometric.title(biometricName(label))).toBe(title)
})
