import {formatDate, formatTime, toLocalDateInput} from '@/i18n/dates'
import {i18n} from '@/i18n/i18n'

/**
 * A phone takes longer to word a date than to draw the row that shows it, and the tasks of a list share
 * their days and times. What is remembered holds in every zone: it goes by the clock on the wall.
 */
function memoizeDateText(word: (date: Date) => string, keyOf: (date: Date) => string) {
  const known = new Map<string, string>()
  return (date: Date): string => {
    const key = keyOf(date)
    let text = known.get(key)
    if (text === undefined) {
      text = word(date)
      known.set(key, text)
    }
    return text
  }
}

/** "12 Mar" */
export const getDayText = memoizeDateText(
  date => formatDate(date, {day: 'numeric', month: 'short'}),
  date => `${i18n.language} ${toLocalDateInput(date)}`,
)

export const getTimeText = memoizeDateText(
  formatTime,
  date => `${i18n.language} ${date.getHours()}:${date.getMinutes()}`,
)

/** As the device itself writes a date in figures. */
export const getNumericDayText = memoizeDateText(
  date => date.toLocaleDateString(),
  toLocalDateInput,
)
