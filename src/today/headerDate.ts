import type {DateParts} from '@/i18n/dates'
import {getCopyLanguage} from '@/i18n/i18n'
import {DEFAULT_LANGUAGE_TAG} from '@/i18n/locale'

/** Formats a date in the app's language, ignoring the device's region. */
export const formatHeaderDate = (day: Date, parts: DateParts): string =>
  new Intl.DateTimeFormat(DEFAULT_LANGUAGE_TAG[getCopyLanguage()], parts).format(day)
