import type {Note} from '@/data/types'
import {getMinuteOfDay, minutesToTime} from '@/i18n/clockTimes'
import {addDays, formatDate, formatTime, isSameDay, safeDate} from '@/i18n/dates'
import {padToTwoDigits} from '@/i18n/units'
import {noteEditorCopy} from '../copy'

interface HeaderDate {
  label: string
  /** Day and time for two short lines, used when the label doesn't fit. */
  short: {day: string; time: string}
}

/** Returns the date of the note's last change. */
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
      day: `${padToTwoDigits(date.getDate())}.${padToTwoDigits(date.getMonth() + 1)}`,
      time: minutesToTime(getMinuteOfDay(date)),
    },
  }
}

const MIN_LABEL_WIDTH = 140
const MIN_DATE_WIDTH = 36

interface HeaderContent {
  windowWidth: number
  canEdit: boolean
  canDelete: boolean
  memberCount: number
  hasAgent: boolean
}

/** Returns the width of the header's sides and whether the date fits between them. */
export function getHeaderLayout({
  windowWidth,
  canEdit,
  canDelete,
  memberCount,
  hasAgent,
}: HeaderContent) {
  const width = windowWidth - 32
  const buttonCount = 1 + Number(canEdit) + Number(canDelete)
  const buttonsWidth = 38 * buttonCount + 4 * (buttonCount - 1)
  const actionWidth = Math.max(72, buttonsWidth)
  const hasPeople = memberCount > 0 || hasAgent
  const peopleWidth = Math.max(38, 24 * Math.min(2, memberCount) + 10 + (memberCount > 2 ? 24 : 0))
  const availableWidth = hasPeople
    ? width - 76 - (buttonsWidth - 38 + peopleWidth)
    : width - 2 * actionWidth
  /** With a large font size the date would overlap the buttons. */
  const hasDate = availableWidth >= MIN_DATE_WIDTH
  return {
    isCompact: availableWidth < MIN_LABEL_WIDTH,
    hasDate,
    /**
     * Minimum width of both sides, which keeps the date centered. Undefined with people in the header, who need the
     * space.
     */
    sideWidth: hasDate && !hasPeople ? actionWidth : undefined,
  }
}
