import {type CalendarItem, getItemColor} from '@/data/calendar/items'
import {formatDate} from '@/i18n/dates'

/** "Wednesday, June 10", as the day's button and heading name it. */
export const getLongDate = (date: Date): string =>
  formatDate(date, {weekday: 'long', day: 'numeric', month: 'long'})

const MAX_DOTS = 3

/** The colours of a day's first items. */
export const getDotColors = (items: readonly CalendarItem[] = []): string[] =>
  items.slice(0, MAX_DOTS).map(getItemColor)

/** How many items the dots leave out. */
export const countItemsWithoutDot = (items: readonly CalendarItem[] = []): number =>
  Math.max(0, items.length - MAX_DOTS)
