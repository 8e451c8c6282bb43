import type {DateParts} from '@/i18n/dates'
import {getCopyLanguage} from '@/i18n/i18n'
import {DEFAULT_LANGUAGE_TAG} from '@/i18n/locale'

/** The day as a title: in the app's own language, whatever region the device is set to. */
export const formatHeaderDate = (day: Date, parts: DateParts): string =>
  new Intl.DateTimeFormat(DEFAULT_LANGUAGE_TAG[getCopyLanguage()], parts).format(day)
