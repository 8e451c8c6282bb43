import {
  getTimelineEndHourForItems,
  getTimelineItemPosition,
  MOBILE_TIMELINE_HOUR_HEIGHT as HOUR_HEIGHT,
  MOBILE_TIMELINE_START_HOUR as START_HOUR,
} from '@/data/calendar/dates'
import {type CalendarItem, getItemsForDay, getTimelineItemsForDay} from '@/data/calendar/items'
import {getMinuteOfDay, minutesToTime} from '@/i18n/clockTimes'
import {isSameDay} from '@/i18n/dates'

/**
 * Positions items on the hour grid of a day, and converts taps and drags on it to times. Heights
 * are in points below the grid's first line, times are in minutes of the day.
 */

const START_MINUTE = START_HOUR * 60
const TAP_SLOT_MINUTES = 30
const DRAG_STEP_MINUTES = 15

export const minutesToHeight = (minutes: number): number => (minutes / 60) * HOUR_HEIGHT

const minuteAt = (y: number, step: number, endHour: number) => {
  const minute = START_MINUTE + Math.floor((Math.max(0, y) / HOUR_HEIGHT) * (60 / step)) * step
  return Math.min(minute, endHour * 60 - step)
}

/** Props of `HourLines`, shared by its two platform files. */
export interface HourLinesProps {
  hours: number
  /** Height of one hour. */
  height: number
}

interface DayTimeline {
  /** Items shown above the grid: all-day ones and those that end before its first line. */
  above: CalendarItem[]
  timed: CalendarItem[]
  /** The hour of the grid's last line. */
  endHour: number
  /** Position of the current time; null on another day and before the grid's first hour. */
  nowTop: number | null
}

/**
 * Splits a day's items and returns the extent of the grid, which ends at least an hour after the
 * current time and after the last item.
 */
export function getDayTimeline(
  items: readonly CalendarItem[],
  selectedDate: Date,
  now: Date,
): DayTimeline {
  const timed = getTimelineItemsForDay(items, selectedDate).filter(
    item => getTimelineItemPosition(item, HOUR_HEIGHT, 24) !== null,
  )
  const minute = isSameDay(selectedDate, now) ? getMinuteOfDay(now) : null
  const endHour = Math.max(
    getTimelineEndHourForItems(timed),
    minute !== null && minute > START_MINUTE ? Math.min(24, Math.ceil((minute + 60) / 60)) : 0,
  )
  return {
    above: getItemsForDay(items, selectedDate).filter(item => !timed.includes(item)),
    timed,
    endHour,
    nowTop:
      minute !== null && minute >= START_MINUTE ? minutesToHeight(minute - START_MINUTE) : null,
  }
}

export const MIN_CARD_HEIGHT = 58
/** Height of a card down to the end of its title. */
const TITLE_HEIGHT = 30
const MIN_COLUMNS = 3
/** Enough for a few words. */
const MIN_COLUMN_WIDTH = 100
const MAX_INDENTED_CARDS = 5
const MAX_INDENT_PERCENT = 60

/** Returns how many simultaneous events fit side by side. */
export const getMaxColumns = (width: number): number =>
  Math.max(MIN_COLUMNS, Math.floor(width / MIN_COLUMN_WIDTH))

interface PlacedCard {
  item: CalendarItem
  top: number
  height: number
  /** The part of the height that the next card doesn't cover. */
  shown: number
  /** Index of the card's column; `columns` is their number. */
  column: number
  columns: number
  /** Left indent of an overlapping card, in percent of the width, so that the cards behind it stay visible. */
  indent: number
}

/**
 * Positions the cards of a day. Later cards may cover earlier ones, but never a title: cards whose
 * titles would overlap share the width in columns, or get increasing indents if there are too many.
 * A short card ends where the next one starts.
 */
export function layOutTimelineCards(
  timed: readonly CalendarItem[],
  endHour: number,
  maxColumns = MIN_COLUMNS,
): PlacedCard[] {
  const places = timed.flatMap(item => {
    const place = getTimelineItemPosition(item, HOUR_HEIGHT, endHour)
    return place ? [{item, ...place}] : []
  })
  const clusters: (typeof places)[] = []
  for (const place of places) {
    const last = clusters.at(-1)
    if (last && place.top - last.at(-1)!.top < TITLE_HEIGHT) last.push(place)
    else clusters.push([place])
  }
  const cards = clusters.flatMap(cluster => {
    /** Where the last title in each column ends. */
    const columnEnds: number[] = []
    const columnIndexes = cluster.map(({top}) => {
      const found = columnEnds.findIndex(from => from <= top)
      const column = found < 0 ? columnEnds.length : found
      columnEnds[column] = top + TITLE_HEIGHT
      return column
    })
    const isShared = columnEnds.length <= maxColumns
    return cluster.map((place, index) => ({
      ...place,
      column: isShared ? columnIndexes[index]! : 0,
      columns: isShared ? columnEnds.length : 1,
      indent: isShared
        ? 0
        : (MAX_INDENT_PERCENT * Math.min(index, MAX_INDENTED_CARDS)) /
          Math.min(cluster.length - 1, MAX_INDENTED_CARDS),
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

/** Returns whether `other` covers the lower end of `card`. */
const isBelow = (card: Column, other: Column) =>
  other.top - card.top >= TITLE_HEIGHT &&
  other.column * card.columns < (card.column + 1) * other.columns &&
  card.column * other.columns < (other.column + 1) * card.columns

/** Returns the start of the tapped half hour. */
export function getTappedSlot(y: number, selectedDate: Date, endHour: number): Date {
  const slot = new Date(selectedDate)
  slot.setHours(0, minuteAt(y, TAP_SLOT_MINUTES, endHour), 0, 0)
  return slot
}

export interface TimelineSelection {
  startMinutes: number
  endMinutes: number
}

/** Returns the range from the quarter hour where the drag started to the current one. */
export function getTimelineSelection(
  anchorY: number,
  y: number,
  endHour: number,
): TimelineSelection {
  const [anchor, minute] = [
    minuteAt(anchorY, DRAG_STEP_MINUTES, endHour),
    minuteAt(y, DRAG_STEP_MINUTES, endHour),
  ]
  return {
    startMinutes: Math.min(anchor, minute),
    endMinutes: Math.max(anchor, minute) + DRAG_STEP_MINUTES,
  }
}

export const isSameSelection = (a: TimelineSelection | null, b: TimelineSelection): boolean =>
  a?.startMinutes === b.startMinutes && a.endMinutes === b.endMinutes

/** Returns the range as times for the editor, which doesn't support 24:00. */
export const getDraftTimes = ({startMinutes, endMinutes}: TimelineSelection) => ({
  start: minutesToTime(startMinutes),
  end: endMinutes === 24 * 60 ? '23:59' : minutesToTime(endMinutes),
})
