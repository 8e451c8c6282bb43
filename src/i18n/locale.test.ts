import {deviceLocales} from '@/platform/locales'
import type {DeviceLocale} from '@/platform/types'
import {getAppLocale, getDateTimeLocale, getDeviceTimeZone, resolveAppLocale} from './locale'

jest.mock('@/platform/locales', () => ({
  deviceLocales: {getLocales: jest.fn(), getCalendarTimeZone: jest.fn()},
}))
const device = jest.mocked(deviceLocales)

test.each([
  [[], 'ru'],
  [[undefined, 'EN'], 'en'],
  [['en_US'], 'ru'],
  [['fr', 'ru-UA'], 'ru'],
  [['pt-BR', 'es-419', 'en-US'], 'es'],
])('the language for %j is %s', (codes, language) => {
  expect(resolveAppLocale(codes)).toBe(language)
})

const locale = (languageCode: string | null, languageTag: string): DeviceLocale => ({
  languageCode,
  languageTag,
})

test.each([
  ['the first tag of the language', [locale('en', 'en-AU'), locale('en', 'en-GB')], 'en', 'en-AU'],
  ['the first supported language', [locale('de', 'de-DE'), locale('en', 'en-GB')], 'en', 'en-GB'],
  [
    'the default tag if the device has none',
    [locale('es', ''), locale('es', 'es-MX')],
    'es',
    'es-ES',
  ],
  ['Russian if no language is supported', [locale('de', 'de-DE')], 'ru', 'ru-RU'],
])('the locale of dates is %s', (_situation, locales, language, tag) => {
  device.getLocales.mockReturnValue(locales)
  expect(getAppLocale()).toBe(language)
  expect(getDateTimeLocale()).toBe(tag)
})

test('errors of the device API give the defaults', () => {
  device.getLocales.mockImplementation(() => {
    throw new Error('no such module')
  })
  device.getCalendarTimeZone.mockImplementation(() => {
    throw new Error('no such module')
  })
  expect(getDateTimeLocale()).toBe('ru-RU')
  expect(getDeviceTimeZone()).toBe(Intl.DateTimeFormat().resolvedOptions().timeZone)
})
