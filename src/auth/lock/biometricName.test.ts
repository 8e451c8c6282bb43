import {i18n} from '@/i18n/i18n'
import {biometricName} from './biometricName'

test.each([
  ['fingerprint', 'отпечаток пальца'],
  ['datos biométricos', 'биометрию'],
  ['Face ID', 'Face ID'],
])('the name of “%s” in Russian texts', (label, name) => {
  i18n.setLanguage('ru')
  expect(biometricName(label)).toBe(name)
})
