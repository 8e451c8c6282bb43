import {formatDate, formatTime, toLocalDateInput} from '@/i18n/dates'
import {i18n} from '@/i18n/i18n'

/**
 * Caches formatted dates: on a phone, formatting a date is slower than rendering its row, and tasks
 * share dates. The cache keys use local time, so they stay correct in any time zone.
 */
function memoizeDateText(format: (date: Date) => string, getKey: (date: Date) => string) {
  const cache = new Map<string, string>()
  return (date: Date): string => {
    const key = getKey(date)
    let text = cache.get(key)
    if (text === undefined) {
      text = format(date)
      cache.set(key, text)
    }
    return text
  }
}

/** Returns a text such as "12 Mar". */
export const getDayText = memoizeDateText(
  date => formatDate(date, {day: 'numeric', month: 'short'}),
  date => `${i18n.language} ${toLocalDateInput(date)}`,
)

export const getTimeText = memoizeDateText(
  formatTime,
  date => `${i18n.language} ${date.getHours()}:${date.getMinutes()}`,
)

/** Formats a date in the device's numeric format. */
export const getNumericDayText = memoizeDateText(
  date => date.toLocaleDateString(),
  toLocalDateInput,
)
