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

export const minutesToHeight = (minutes: number): number => (minutes / 60) * HOUR_HEIGHT

const minuteAt = (y: number, step: number, endHour: number) => {
  const minute = START + Math.floor((Math.max(0, y) / HOUR_HEIGHT) * (60 / step)) * step
  return Math.min(minute, endHour * 60 - step)
}

/** What the grid's lines need in the browser and on the phone. */
export interface HourLinesProps {
  hours: number
  /** Of one hour. */
  height: number
}

interface DayTimeline {
  /** Above the grid: whole days, and what is over before its first line. */
  above: CalendarItem[]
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
  const timed = getTimelineItemsForDay(items, selectedDate).filter(
    item => getTimelineItemPosition(item, HOUR_HEIGHT, 24) !== null,
  )
  const minute = isSameDay(selectedDate, now) ? minuteOfDay(now) : null
  const endHour = Math.max(
    getTimelineEndHourForItems(timed),
    minute !== null && minute > START ? Math.min(24, Math.ceil((minute + 60) / 60)) : 0,
  )
  return {
    above: getItemsForDay(items, selectedDate).filter(item => !timed.includes(item)),
    timed,
    endHour,
    nowTop: minute !== null && minute >= START ? minutesToHeight(minute - START) : null,
  }
}

export const MIN_CARD_HEIGHT = 58
/** As far as a card's name reaches. */
const NAME = 30
const FEWEST_COLUMNS = 3
/** Of a column that shows a few words. */
const COLUMN_WIDTH = 100
const MAX_HIDDEN = 5
const LAST_INDENT = 60

/** How many events of the same hour stand side by side where there is so much room. */
export const getMaxColumns = (width: number): number =>
  Math.max(FEWEST_COLUMNS, Math.floor(width / COLUMN_WIDTH))

interface PlacedCard {
  item: CalendarItem
  top: number
  height: number
  /** As much of the height as the next card below leaves in sight. */
  shown: number
  /** Of the columns that share the width. */
  column: number
  columns: number
  /** What it leaves in sight at the side of the cards that it would hide, in percent of the width. */
  indent: number
}

/**
 * Later cards lie over earlier ones, but no name under another card: where one would, they share the
 * width, or lie like roof tiles when they are too many for that. A short card that is followed closely
 * ends before the next one.
 */
export function layOutTimelineCards(
  timed: readonly CalendarItem[],
  endHour: number,
  maxColumns = FEWEST_COLUMNS,
): PlacedCard[] {
  const places = timed.flatMap(item => {
    const place = getTimelineItemPosition(item, HOUR_HEIGHT, endHour)
    return place ? [{item, ...place}] : []
  })
  const crowds: (typeof places)[] = []
  for (const place of places) {
    const last = crowds.at(-1)
    if (last && place.top - last.at(-1)!.top < NAME) last.push(place)
    else crowds.push([place])
  }
  const cards = crowds.flatMap(crowd => {
    /** Where the next name may stand in each column. */
    const free: number[] = []
    const taken = crowd.map(({top}) => {
      const found = free.findIndex(from => from <= top)
      const column = found < 0 ? free.length : found
      free[column] = top + NAME
      return column
    })
    const isShared = free.length <= maxColumns
    return crowd.map((place, index) => ({
      ...place,
      column: isShared ? taken[index]! : 0,
      columns: isShared ? free.length : 1,
      indent: isShared
        ? 0
        : (LAST_INDENT * Math.min(index, MAX_HIDDEN)) / Math.min(crowd.length - 1, MAX_HIDDEN),
    }))
  })
  return cards.map((card, index) => {
    const next = cards.slice(index + 1).find(other => isBelow(card, other))
    const room = next ? next.top - card.top : Infinity
    const height = Math.max(card.height, Math.min(MIN_CARD_HEIGHT, room))
    return {...card, height, shown: Math.min(height, room)}
  })
}

type Column = Pick<PlacedCard, 'top' | 'column' | 'columns'>

/** Whether the second card would lie over the first one's lower end. */
const isBelow = (card: Column, other: Column) =>
  other.top - card.top >= NAME &&
  other.column * card.columns < (card.column + 1) * other.columns &&
  card.column * other.columns < (other.column + 1) * card.columns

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
export function getTimelineSelection(
  anchorY: number,
  y: number,
  endHour: number,
): TimelineSelection {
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
