import {type AppLocale, getAppLocale, resolveAppLocale} from '@/i18n/locale'
import {LEGAL_ORIGIN} from '../api/settings'

export const OPENAI_PRIVACY_URL = 'https://openai.com/policies/privacy-policy'

export const getLegalUrl = (
  kind: 'privacy' | 'terms',
  locale: AppLocale = getAppLocale(),
): string => `${LEGAL_ORIGIN}/${locale}/${kind}`

/** The legal pages are read in the language that the app's texts are in. */
export const resolveLegalLocale = (language: string | undefined): AppLocale =>
  resolveAppLocale([language])
