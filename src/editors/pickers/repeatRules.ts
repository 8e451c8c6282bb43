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

// Reading a rule

const MODES: Readonly<Record<string, RecurrenceMode>> = {
  DAILY: 'daily',
  MONTHLY: 'monthly',
  YEARLY: 'yearly',
}

/** The tab that a rule is edited on: Week for every rule that no other tab can show. */
export const getRecurrenceMode = ({rrule}: RecurringRule): RecurrenceMode =>
  MODES[getRulePart(rrule, 'FREQ')] ?? 'weekly'

/** The rule's weekdays from 0 for Monday, in the order of the week. */
export function getRuleWeekdays(rule: RecurringRule | null): number[] {
  const codes = getRulePart(rule?.rrule ?? '', 'BYDAY').split(',')
  const listed = new Set(codes.map(code => code.trim()))
  return WEEKDAYS.flatMap((code, weekday) => (listed.has(code) ? [weekday] : []))
}

// Writing one

/** The weekdays only count for a weekly rule, which needs one at least. */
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

/** Whoever speaks of a repeat means the clock and the calendar at hand. */
export const withDeviceTimeZone = (rule: RecurringRule): RecurringRule => ({
  ...rule,
  timezone: getDeviceTimeZone(),
})

/**
 * A rule for the item's own day goes along when the user moves that date: otherwise it would leave out the
 * very day that was chosen.
 */
export function moveRuleToDate(
  rule: RecurringRule | null,
  date: Date | null | undefined,
): RecurringRule | null {
  const before = safeDate(rule?.dtstart)
  if (!rule || !date || !before) return rule
  return {...rule, rrule: moveRuleDay(rule.rrule, toLocalDateInput(before), toLocalDateInput(date))}
}

// What the editors' chips say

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

// The first and the last day of a simple repeat

export const getRecurringStartDate = (
  scheduledAt: Date | null | undefined,
  deadline: Date | null | undefined,
): Date => scheduledAt ?? deadline ?? new Date()

/** In order, and neither day before today. */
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

/** Another frequency keeps the zone and the last day. */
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

/** What the picker of a simple repeat reports of its two days. */
export interface SimpleRangeChoice extends DateRangeSelection {
  mode: SimpleRecurrenceMode
}

/** The first day is null when none is left. */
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

/** First and last day of a simple repeat, in order and not before today. */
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
