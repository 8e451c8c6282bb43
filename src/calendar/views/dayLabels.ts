import {type CalendarItem, getItemColor} from '@/data/calendar/items'
import {formatDate} from '@/i18n/dates'

/** Returns a date such as "Wednesday, June 10". */
export const getLongDate = (date: Date): string =>
  formatDate(date, {weekday: 'long', day: 'numeric', month: 'long'})

const MAX_DOTS = 3

/** Returns the dot colours of a day's first items. */
export const getDotColors = (items: readonly CalendarItem[] = []): string[] =>
  items.slice(0, MAX_DOTS).map(getItemColor)

/** Returns how many of a day's items have no dot. */
export const countItemsWithoutDot = (items: readonly CalendarItem[] = []): number =>
  Math.max(0, items.length - MAX_DOTS)
