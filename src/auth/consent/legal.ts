import {type AppLocale, getAppLocale, resolveAppLocale} from '@/i18n/locale'
import {LEGAL_ORIGIN} from '../api/settings'

export const OPENAI_PRIVACY_URL = 'https://openai.com/policies/privacy-policy'

export const getLegalUrl = (
  kind: 'privacy' | 'terms',
  locale: AppLocale = getAppLocale(),
): string => `${LEGAL_ORIGIN}/${locale}/${kind}`

/** Returns the language of the legal pages for the app's current language. */
export const resolveLegalLocale = (language: string | undefined): AppLocale =>
  resolveAppLocale([language])
