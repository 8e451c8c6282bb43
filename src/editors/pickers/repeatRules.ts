import {
  getRulePart,
  getSimpleTaskRecurrenceFromRecurring,
  simpleRecurrenceUntilToDate,
} from '@/data/recurrence/rules'
import {moveRuleDay, WEEKDAYS} from '@/data/recurrence/zones'
import type {RecurringRule, SimpleRecurrence} from '@/data/types'
import {
  formatDate,
  getDateKey,
  safeDate,
  startOfDay,
  toLocalDateInput,
  toLocalDateTimeSeconds,
} from '@/i18n/dates'
import {getDeviceTimeZone} from '@/i18n/locale'
import {taskEditorCopy} from '../copy'
import {normalizeDateRangeSelection} from '../datePicker/dateRange'
import type {RecurrenceMode, SimpleRecurrenceMode} from '../recurrenceUi'
import type {DateRangeSelection} from '../types'

// Parsing a recurrence rule

const MODES: Readonly<Record<string, RecurrenceMode>> = {
  DAILY: 'daily',
  MONTHLY: 'monthly',
  YEARLY: 'yearly',
}

/** Returns the picker's tab for a rule. Rules that no tab can show use "weekly". */
export const getRecurrenceMode = ({rrule}: RecurringRule): RecurrenceMode =>
  MODES[getRulePart(rrule, 'FREQ')] ?? 'weekly'

/** Returns the rule's weekdays in order, with 0 for Monday. */
export function getRuleWeekdays(rule: RecurringRule | null): number[] {
  const codes = getRulePart(rule?.rrule ?? '', 'BYDAY').split(',')
  const listed = new Set(codes.map(code => code.trim()))
  return WEEKDAYS.flatMap((code, weekday) => (listed.has(code) ? [weekday] : []))
}

// Creating a recurrence rule

/** Builds a rule that starts on `date`. `weekdays` is only used for weekly rules, which need at least one. */
export function buildRecurringRule(
  mode: RecurrenceMode,
  date: Date,
  weekdays: readonly number[] = [],
): RecurringRule {
  const [month, day] = [date.getMonth() + 1, date.getDate()]
  const rrules: Record<RecurrenceMode, string> = {
    daily: 'FREQ=DAILY;INTERVAL=1',
    weekly: `FREQ=WEEKLY;BYDAY=${weekdays.map(weekday => WEEKDAYS[weekday]).join(',')}`,
    monthly: `FREQ=MONTHLY;BYMONTHDAY=${day}`,
    yearly: `FREQ=YEARLY;BYMONTH=${month};BYMONTHDAY=${day}`,
  }
  return {
    rrule: rrules[mode],
    dtstart: toLocalDateTimeSeconds(date),
    timezone: getDeviceTimeZone(),
  }
}

/** Sets the device's time zone in a dictated rule. */
export const withDeviceTimeZone = (rule: RecurringRule): RecurringRule => ({
  ...rule,
  timezone: getDeviceTimeZone(),
})

/**
 * Moves a rule that repeats on the record's own day when the user changes the date. Otherwise the rule would skip the
 * selected date.
 */
export function moveRuleToDate(
  rule: RecurringRule | null,
  date: Date | null | undefined,
): RecurringRule | null {
  const before = safeDate(rule?.dtstart)
  if (!rule || !date || !before) return rule
  return {...rule, rrule: moveRuleDay(rule.rrule, toLocalDateInput(before), toLocalDateInput(date))}
}

// Texts of the editors' chips

export function formatRecurring(rule: RecurringRule | null | undefined): string | null {
  if (!rule?.rrule) return null
  const {recurring, weekdaysMin} = taskEditorCopy
  const frequency = getRulePart(rule.rrule, 'FREQ')
  if (frequency !== 'WEEKLY') {
    const mode = MODES[frequency]
    return mode ? recurring[mode] : recurring.other
  }
  const names = getRuleWeekdays(rule).map(weekday => weekdaysMin[weekday])
  return names.join(', ') || recurring.weekly
}

export const formatSimpleRecurrence = (
  simple: SimpleRecurrence | null | undefined,
): string | null => (simple && taskEditorCopy.recurring[simple.frequency]) ?? null

export const formatYearlyDate = (date: Date): string =>
  formatDate(date, {day: 'numeric', month: 'long'})

// First and last day of a simple recurrence

export const getRecurringStartDate = (
  scheduledAt: Date | null | undefined,
  deadline: Date | null | undefined,
): Date => scheduledAt ?? deadline ?? new Date()

/** Returns both days in order and not before today. */
export const normalizeSimpleRecurrenceRange = (
  startDate: Date | null | undefined,
  endDate: Date | null | undefined,
): DateRangeSelection => normalizeDateRangeSelection(startDate, endDate, startOfDay(new Date()))

export function withSimpleRecurrenceRange(
  {frequency, timezone}: SimpleRecurrence,
  {endDate}: DateRangeSelection,
): SimpleRecurrence {
  return {frequency, timezone, ...(endDate && {until: getDateKey(endDate)})}
}

/** Returns a simple recurrence with the rule's frequency, and the previous time zone and last day. */
export function chooseSimpleRecurrence(
  previous: SimpleRecurrence | null,
  rule: RecurringRule | null,
): SimpleRecurrence | null {
  const chosen = getSimpleTaskRecurrenceFromRecurring(rule)
  return (
    chosen && {
      frequency: chosen.frequency,
      timezone: previous?.timezone ?? chosen.timezone,
      ...(previous?.until && {until: previous.until}),
    }
  )
}

/** The range and frequency selected in the simple recurrence picker. */
export interface SimpleRangeChoice extends DateRangeSelection {
  mode: SimpleRecurrenceMode
}

/** Applies the selected range. `firstDay` is null if the user has removed it. */
export function chooseSimpleRange(
  previous: SimpleRecurrence | null,
  {startDate, endDate, mode}: SimpleRangeChoice,
  now: Date,
): {firstDay: Date | null; simpleRecurrence: SimpleRecurrence} {
  const range = normalizeDateRangeSelection(startDate, endDate, startOfDay(now))
  const timezone = previous?.timezone ?? getDeviceTimeZone()
  return {
    firstDay: range.startDate,
    simpleRecurrence: withSimpleRecurrenceRange({frequency: mode, timezone}, range),
  }
}

/** Returns the first and last day of a simple recurrence in order and not before today. */
export function fitSimpleRecurrence(
  date: Date,
  simple: SimpleRecurrence,
  now: Date,
): {firstDay: Date; simpleRecurrence: SimpleRecurrence} {
  const lastDay = simpleRecurrenceUntilToDate(simple.until, simple.timezone)
  const range = normalizeDateRangeSelection(date, lastDay, startOfDay(now))
  return {
    firstDay: range.startDate ?? date,
    simpleRecurrence: withSimpleRecurrenceRange(simple, range),
  }
}
