import {startOfDay} from '@/i18n/dates'

export type RecurrenceMode = 'daily' | 'weekly' | 'monthly' | 'yearly'

/** The modes that the picker offers. Stored weekly recurrences are only displayed. */
export const SIMPLE_RECURRENCE_MODES = ['daily', 'monthly', 'yearly'] as const
export type SimpleRecurrenceMode = (typeof SIMPLE_RECURRENCE_MODES)[number]

interface RecurrenceUiAccess {
  canUseAdvanced: true
  /** Offers the choice between this occurrence and the whole series. */
  canEditAdvancedOccurrence: boolean
  usesSimpleRecurrence: boolean
  simpleModes: typeof SIMPLE_RECURRENCE_MODES
}

/** Returns which recurrence controls an editor shows. */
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
