import {startOfDay} from '@/i18n/dates'

export type RecurrenceMode = 'daily' | 'weekly' | 'monthly' | 'yearly'

/** What a simple repeat can be set to. A weekly one may be stored, but is only shown. */
export const SIMPLE_RECURRENCE_MODES = ['daily', 'monthly', 'yearly'] as const
export type SimpleRecurrenceMode = (typeof SIMPLE_RECURRENCE_MODES)[number]

interface RecurrenceUiAccess {
  canUseAdvanced: true
  /** Offers the choice between this occurrence and the whole series. */
  canEditAdvancedOccurrence: boolean
  usesSimpleRecurrence: boolean
  simpleModes: typeof SIMPLE_RECURRENCE_MODES
}

/** Which repeat controls a task or an event gets. */
export const getRecurrenceUiAccess = ({
  isSeriesOccurrence,
  hasSimpleRecurrence,
}: {
  isSeriesOccurrence: boolean
  hasSimpleRecurrence: boolean
}): RecurrenceUiAccess => ({
  canUseAdvanced: true,
  canEditAdvancedOccurrence: isSeriesOccurrence,
  usesSimpleRecurrence: !isSeriesOccurrence && hasSimpleRecurrence,
  simpleModes: SIMPLE_RECURRENCE_MODES,
})

export const isBeforeLocalCalendarDay = (date: Date, reference: Date = new Date()): boolean =>
  startOfDay(date) < startOfDay(reference)

/** The same clock time on another day. */
export function moveDateToLocalCalendarDay(date: Date, day: Date): Date {
  const moved = new Date(date)
  moved.setFullYear(day.getFullYear(), day.getMonth(), day.getDate())
  return moved
}
