import {i18n, localeFallbackChain, translate} from './i18n'
import {type AppLocale, SUPPORTED_APP_LOCALES} from './locale'
import {miscCopy} from './miscCopy'
import {en} from './resources/en'
import {es} from './resources/es'
import {ru} from './resources/ru'
import {systemCopy} from './systemCopy'

test.each([
  ['es', ['es', 'en', 'ru']],
  ['es-MX', ['es', 'en', 'ru']],
  ['en-GB', ['en', 'ru']],
  ['ru', ['ru']],
  ['de', ['ru']],
])('the fallbacks of %s are %j', (language, chain) => {
  expect(localeFallbackChain(language)).toEqual(chain)
})

describe('translate', () => {
  const trees = {
    ru: {a: {all: 'ру', rest: 'ру', last: 'ру', note: 'Заметка «{{title}}» от {{date}}'}},
    en: {a: {all: 'en', rest: 'en', last: null, empty: 'en'}},
    es: {a: {all: 'es', rest: null, empty: ''}},
  }
  test.each([
    ['the first language that has the text', 'es', 'a.all', 'es'],
    ['the next one for a text that is null', 'es', 'a.rest', 'en'],
    ['Russian as the last fallback', 'es', 'a.last', 'ру'],
    ['an empty text unchanged', 'es', 'a.empty', ''],
    ['the key if no language has it', 'es', 'a.someday', 'a.someday'],
  ])('returns %s', (_situation, language, key, text) => {
    expect(translate(trees, language, key)).toBe(text)
  })

  test('inserts values unchanged and keeps placeholders without a value', () => {
    expect(translate(trees, 'ru', 'a.note', {title: '<b>$& {{date}}</b>'})).toBe(
      'Заметка «<b>$& {{date}}</b>» от {{date}}',
    )
  })
})

test.each<[AppLocale, number, string]>([
  ['ru', 0, 'Осталось 0 секунд'],
  ['ru', 1, 'Осталось 1 секунда'],
  ['ru', 3, 'Осталось 3 секунды'],
  ['ru', 12, 'Осталось 12 секунд'],
  ['ru', 21, 'Осталось 21 секунда'],
  ['ru', 111, 'Осталось 111 секунд'],
  ['en', 1, '1 second left'],
  ['en', 3, '3 seconds left'],
  ['es', 1, 'Queda 1 segundo'],
  ['es', 3, 'Quedan 3 segundos'],
  ['es', 1_000_000, 'Quedan 1000000 segundos'],
])('plural form in %s for %i', (language, count, text) => {
  i18n.setLanguage(language)
  expect(i18n.t('undoToast.secondsLeft', {count})).toBe(text)
})

/** Lists every key of a copy table with the type of its value, in order. */
const outline = (tree: object, path = ''): string[] =>
  Object.entries(tree).flatMap(([key, entry]: [string, unknown]) =>
    typeof entry === 'object' && entry !== null
      ? outline(entry, `${path}${key}.`)
      : `${path}${key}: ${typeof entry}`,
  )

test('all languages have the same keys in the same order', () => {
  const inOrder = SUPPORTED_APP_LOCALES.map(language => {
    i18n.setLanguage(language)
    return outline({systemCopy: {...systemCopy}, miscCopy: {...miscCopy}})
  })
  expect(inOrder[1]).toEqual(inOrder[0])
  expect(inOrder[2]).toEqual(inOrder[0])

  expect(outline(en)).toEqual(outline(ru))
  // Spanish has no "few" form.
  expect(outline(es)).toEqual(outline(ru).filter(key => !key.includes('_few')))
})

test('all languages have the same placeholders', () => {
  const placeholders = (tree: object): string[] =>
    Object.values(tree).flatMap((entry: unknown) =>
      typeof entry === 'string'
        ? [(entry.match(/\{\{\w+\}\}/g) ?? []).toSorted().join()]
        : placeholders(entry as object),
    )
  const {undoToast: _ru, ...russian} = ru
  const {undoToast: _en, ...english} = en
  const {undoToast: _es, ...spanish} = es
  expect(placeholders(english)).toEqual(placeholders(russian))
  expect(placeholders(spanish)).toEqual(placeholders(russian))
})

test('a sign-in error adds its detail only when there is one', () => {
  i18n.setLanguage('en')
  expect(systemCopy.auth.telegramStartFailed('')).toBe('Telegram: could not get the sign-in URL')
  expect(systemCopy.auth.telegramStartFailed('403')).toMatch(/ URL \(403\)$/)
})

test('the Russian prompts use the right grammatical case of the biometric method', () => {
  i18n.setLanguage('ru')
  const {auth} = systemCopy
  expect(auth.enableWith(auth.fingerprint)).toBe('Включить вход по отпечатку пальца')
  expect(auth.unlockWith(auth.biometrics)).toBe('Разблокировать биометрией')
})
