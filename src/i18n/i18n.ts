import {useSyncExternalStore} from 'react'
import {createStore} from '@/platform/createStore'
import {getChosenLanguage, saveChosenLanguage} from './chosenLanguage'
import {
  type AppLocale,
  DEFAULT_APP_LOCALE,
  getAppLocale,
  isSupportedAppLocale,
  resolveAppLocale,
} from './locale'
import {pluralCategory} from './plurals'
import {en} from './resources/en'
import {es} from './resources/es'
import {ru} from './resources/ru'

export const defaultNS = 'translation'

export const resources = {ru: {translation: ru}, en: {translation: en}, es: {translation: es}}

type PluralBase<Key extends string> =
  Key extends `${infer Base}_${'one' | 'few' | 'many' | 'other'}` ? Base : Key

/** "group.key" of every text; a plural text is named without its suffix. */
export type TranslationKey = {
  [Group in keyof typeof ru]: `${Group}.${PluralBase<keyof (typeof ru)[Group] & string>}`
}[keyof typeof ru]

type TranslationValues = Readonly<Record<string, string | number>>

export type Translate = (key: TranslationKey, values?: TranslationValues) => string

type TextTree = Readonly<Record<string, Readonly<Record<string, string | null>>>>

/** The languages to look a key up in, one after the other. */
export function localeFallbackChain(language: string): AppLocale[] {
  const base = language.split('-')[0]
  const chain: AppLocale[] = []
  if (isSupportedAppLocale(base)) chain.push(base)
  if (base === 'es') chain.push('en')
  if (base !== DEFAULT_APP_LOCALE) chain.push(DEFAULT_APP_LOCALE)
  return chain
}

/** A text by its key; a key that no language has comes back as it is. */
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
  /** The language as it was last set. */
  readonly language: string
  /** The language that its texts are in. */
  readonly resolvedLanguage: AppLocale
  readonly t: Translate
}

// One object for each language set: a component that holds `t` sees by its identity that every
// text has to be read again.
const translationIn = (language: string): Translation => ({
  language,
  resolvedLanguage: localeFallbackChain(language)[0] ?? DEFAULT_APP_LOCALE,
  t: (key, values) => translate(texts, language, key, values),
})

function createI18n() {
  let deviceLanguage = getAppLocale()
  let userId: string | null = null
  const {get, set, subscribe} = createStore(translationIn(deviceLanguage))

  function setLanguage(language: string) {
    if (language !== get().language) set(translationIn(language))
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
    /** Every text read after this call is in the new language. */
    setLanguage,
    /** Sets the language and stores it as the signed-in account's choice. */
    chooseLanguage(language: string) {
      if (language === get().language) return
      setLanguage(language)
      if (userId) saveChosenLanguage(userId, language, deviceLanguage)
    },
    /** Replaces the language by the new one of the device. */
    setDeviceLanguage(language: AppLocale) {
      deviceLanguage = language
      applyPreferredLanguage()
    },
    /** Switches to the language that this account has chosen, or to the device's. */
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

/** The language that copy tables are read in. */
export const getCopyLanguage = (): AppLocale =>
  resolveAppLocale([i18n.resolvedLanguage, i18n.language])

/** The current translation; the component is drawn again when the language changes. */
export const useTranslation = (): Translation =>
  useSyncExternalStore(i18n.subscribe, i18n.get, i18n.get)
