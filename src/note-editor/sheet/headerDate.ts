import type {Note} from '@/data/types'
import {minuteOfDay, minutesToTime} from '@/i18n/clockTimes'
import {addDays, formatDate, formatTime, isSameDay, safeDate} from '@/i18n/dates'
import {twoDigits} from '@/i18n/units'
import {noteEditorCopy} from '../copy'

interface HeaderDate {
  label: string
  /** The day above the time, where there is no room for the label. */
  short: {day: string; time: string}
}

/** When the note was last changed. */
export function getHeaderDate(
  {updatedAt, createdAt}: Pick<Note, 'updatedAt' | 'createdAt'>,
  now: Date,
): HeaderDate {
  const date = safeDate(updatedAt) ?? safeDate(createdAt) ?? now
  const full = {day: 'numeric', month: 'short', hour: '2-digit', minute: '2-digit'} as const
  return {
    label: isSameDay(date, now)
      ? noteEditorCopy.todayAt(formatTime(date))
      : isSameDay(date, addDays(now, -1))
        ? noteEditorCopy.yesterdayAt(formatTime(date))
        : formatDate(date, full),
    short: {
      day: `${twoDigits(date.getDate())}.${twoDigits(date.getMonth() + 1)}`,
      time: minutesToTime(minuteOfDay(date)),
    },
  }
}

const SMALLEST_LABEL = 140
const SMALLEST_DATE = 36

interface HeaderLoad {
  windowWidth: number
  canEdit: boolean
  canDelete: boolean
  memberCount: number
  hasAgent: boolean
}

/** How wide the header's sides are, and whether its date still fits between them. */
export function getHeaderLayout({
  windowWidth,
  canEdit,
  canDelete,
  memberCount,
  hasAgent,
}: HeaderLoad) {
  const width = windowWidth - 32
  const buttonCount = 1 + Number(canEdit) + Number(canDelete)
  const actionWidth = Math.max(72, 38 * buttonCount + 4 * (buttonCount - 1))
  const hasPeople = memberCount > 0 || hasAgent
  const peopleWidth = Math.max(38, 24 * Math.min(2, memberCount) + 10 + (memberCount > 2 ? 24 : 0))
  const room = hasPeople
    ? width - 76 - (42 * buttonCount - 4 + peopleWidth - 38)
    : width - 2 * actionWidth
  /** On a page that was enlarged it would lie over the buttons. */
  const hasDate = room >= SMALLEST_DATE
  return {
    isCompact: room < SMALLEST_LABEL,
    hasDate,
    /** Both sides take it, so that the date stays in the middle; people need all the room there is. */
    sideWidth: hasDate && !hasPeople ? actionWidth : undefined,
  }
}
