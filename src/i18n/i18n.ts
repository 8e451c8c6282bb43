import {useSyncExternalStore} from 'react'
import {createStore} from '@/platform/createStore'
import {getChosenLanguage, saveChosenLanguage} from './chosenLanguage'
import {type AppLocale, DEFAULT_APP_LOCALE, getAppLocale, isSupportedAppLocale} from './locale'
import {pluralCategory} from './plurals'
import {en} from './resources/en'
import {es} from './resources/es'
import {ru} from './resources/ru'

export const defaultNS = 'translation'

export const resources = {ru: {translation: ru}, en: {translation: en}, es: {translation: es}}

type PluralBase<Key extends string> =
  Key extends `${infer Base}_${'one' | 'few' | 'many' | 'other'}` ? Base : Key

/** "group.key" of every text. Plural texts have no suffix here. */
export type TranslationKey = {
  [Group in keyof typeof ru]: `${Group}.${PluralBase<keyof (typeof ru)[Group] & string>}`
}[keyof typeof ru]

type TranslationValues = Readonly<Record<string, string | number>>

export type Translate = (key: TranslationKey, values?: TranslationValues) => string

type TextTree = Readonly<Record<string, Readonly<Record<string, string | null>>>>

/** Returns the languages in which a key is looked up, in order. */
export function localeFallbackChain(language: string): AppLocale[] {
  const base = language.split('-')[0]
  const chain: AppLocale[] = []
  if (isSupportedAppLocale(base)) chain.push(base)
  if (base === 'es') chain.push('en')
  if (base !== DEFAULT_APP_LOCALE) chain.push(DEFAULT_APP_LOCALE)
  return chain
}

/** Returns the text of a key, or the key itself if no language has it. */
export function translate(
  trees: Readonly<Record<AppLocale, TextTree>>,
  language: string,
  key: string,
  values: TranslationValues = {},
): string {
  const dot = key.indexOf('.')
  const name = key.slice(dot + 1)
  for (const candidate of localeFallbackChain(language)) {
    const group = trees[candidate][key.slice(0, dot)]
    const plural =
      typeof values.count === 'number'
        ? group?.[`${name}_${pluralCategory(candidate, values.count)}`]
        : undefined
    const text = plural ?? group?.[name]
    if (text != null) return interpolate(text, values)
  }
  return key
}

const interpolate = (text: string, values: TranslationValues) =>
  text.replace(/\{\{(\w+)\}\}/g, (placeholder, name: string) =>
    Object.hasOwn(values, name) ? String(values[name]) : placeholder,
  )

const texts = {ru, en, es}

export interface Translation {
  /** The language code last set. */
  readonly language: string
  /** The supported language of the texts. */
  readonly resolvedLanguage: AppLocale
  readonly t: Translate
}

// Creates a new object for each language, so that components which depend on `t` read all texts again.
const createTranslation = (language: string): Translation => ({
  language,
  resolvedLanguage: localeFallbackChain(language)[0] ?? DEFAULT_APP_LOCALE,
  t: (key, values) => translate(texts, language, key, values),
})

function createI18n() {
  let deviceLanguage = getAppLocale()
  let userId: string | null = null
  const {get, set, subscribe} = createStore(createTranslation(deviceLanguage))

  function setLanguage(language: string) {
    if (language !== get().language) set(createTranslation(language))
  }
  const applyPreferredLanguage = () =>
    setLanguage((userId && getChosenLanguage(userId, deviceLanguage)) || deviceLanguage)

  return {
    get language() {
      return get().language
    },
    get resolvedLanguage() {
      return get().resolvedLanguage
    },
    t: ((key, values) => get().t(key, values)) as Translate,
    /** Sets the language of all texts read from now on. */
    setLanguage,
    /** Sets the language and stores it for the signed-in account. */
    chooseLanguage(language: string) {
      if (language === get().language) return
      setLanguage(language)
      if (userId) saveChosenLanguage(userId, language, deviceLanguage)
    },
    /** Called when the device's language has changed. */
    setDeviceLanguage(language: AppLocale) {
      deviceLanguage = language
      applyPreferredLanguage()
    },
    /** Called when the signed-in user changes. Applies their chosen language, or the device's. */
    setUser(id: string | null) {
      if (id === userId) return
      userId = id
      applyPreferredLanguage()
    },
    get,
    subscribe,
  }
}

export const i18n = createI18n()

/** Returns the current translation and rerenders the component when the language changes. */
export const useTranslation = (): Translation =>
  useSyncExternalStore(i18n.subscribe, i18n.get, i18n.get)
