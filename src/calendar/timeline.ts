import {
  getTimelineEndHourForItems,
  getTimelineItemPosition,
  MOBILE_TIMELINE_HOUR_HEIGHT as HOUR_HEIGHT,
  MOBILE_TIMELINE_START_HOUR as START_HOUR,
} from '@/data/calendar/dates'
import {type CalendarItem, getItemsForDay, getTimelineItemsForDay} from '@/data/calendar/items'
import {minuteOfDay, minutesToTime} from '@/i18n/clockTimes'
import {isSameDay} from '@/i18n/dates'

/**
 * One day on the hour grid, and what a finger on its empty part means. Heights are points below the
 * grid's first line, times are minutes of the day.
 */

const START = START_HOUR * 60
const SLOT = 30
const STEP = 15

export const heightOf = (minutes: number): number => (minutes / 60) * HOUR_HEIGHT

const minuteAt = (y: number, step: number, endHour: number) => {
  const minute = START + Math.floor((Math.max(0, y) / HOUR_HEIGHT) * (60 / step)) * step
  return Math.min(minute, endHour * 60 - step)
}

interface DayTimeline {
  /** Whole days, above the grid. */
  untimed: CalendarItem[]
  timed: CalendarItem[]
  /** The last line of the grid. */
  endHour: number
  /** Where the present stands; null on another day and outside the grid's hours. */
  nowTop: number | null
}

/** The grid reaches an hour past now and past the last item. */
export function getDayTimeline(
  items: readonly CalendarItem[],
  selectedDate: Date,
  now: Date,
): DayTimeline {
  const timed = getTimelineItemsForDay(items, selectedDate)
  const minute = isSameDay(selectedDate, now) ? minuteOfDay(now) : null
  const endHour = Math.max(
    getTimelineEndHourForItems(timed),
    minute !== null && minute > START ? Math.min(24, Math.ceil((minute + 60) / 60)) : 0,
  )
  return {
    untimed: getItemsForDay(items, selectedDate).filter(item => !timed.includes(item)),
    timed,
    endHour,
    nowTop: minute !== null && minute >= START ? heightOf(minute - START) : null,
  }
}

export const MIN_CARD_HEIGHT = 58
/** What has to stay in sight of a card under others, above or below them. */
const IN_SIGHT = 20
const MAX_HIDDEN = 5

interface PlacedCard {
  item: CalendarItem
  top: number
  height: number
  /** How many cards it would hide whole, one upon the other, if it left them nothing at its side. */
  hidden: number
}

/** Later cards lie over earlier ones. */
export function placeCards(timed: readonly CalendarItem[], endHour: number): PlacedCard[] {
  const cards: PlacedCard[] = []
  for (const item of timed) {
    const place = getTimelineItemPosition(item, HOUR_HEIGHT, endHour)
    if (!place) continue
    const {top} = place
    const height = Math.max(place.height, MIN_CARD_HEIGHT)
    const below = cards.filter(
      card => top - card.top < IN_SIGHT && card.top + card.height - (top + height) < IN_SIGHT,
    )
    const hidden = Math.max(0, ...below.map(card => card.hidden + 1))
    cards.push({item, top, height, hidden: Math.min(hidden, MAX_HIDDEN)})
  }
  return cards
}

/** The half hour that a tap means. */
export function getTappedSlot(y: number, selectedDate: Date, endHour: number): Date {
  const slot = new Date(selectedDate)
  slot.setHours(0, minuteAt(y, SLOT, endHour), 0, 0)
  return slot
}

export interface TimelineSelection {
  startMinutes: number
  endMinutes: number
}

/** The quarter hours from the one where the finger came down to the one where it is. */
export function selectTimeline(anchorY: number, y: number, endHour: number): TimelineSelection {
  const [anchor, minute] = [minuteAt(anchorY, STEP, endHour), minuteAt(y, STEP, endHour)]
  return {
    startMinutes: Math.min(anchor, minute),
    endMinutes: Math.max(anchor, minute) + STEP,
  }
}

export const isSameSelection = (a: TimelineSelection | null, b: TimelineSelection): boolean =>
  a?.startMinutes === b.startMinutes && a.endMinutes === b.endMinutes

/** The editor's clock has no 24:00. */
export const getDraftTimes = ({startMinutes, endMinutes}: TimelineSelection) => ({
  start: minutesToTime(startMinutes),
  end: endMinutes === 24 * 60 ? '23:59' : minutesToTime(endMinutes),
})
