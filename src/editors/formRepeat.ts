import {findFirstRuleDay} from '@/data/recurrence/moves'
import {getSimpleTaskRecurrenceFromRecurring, isValidRecurring} from '@/data/recurrence/rules'
import {dayOf, shiftRuleDays} from '@/data/recurrence/zones'
import {safeDate, toLocalDateInput} from '@/i18n/dates'
import type {RecurringRule, SimpleRecurrence} from '@/data/types'
import {chooseSimpleRecurrence, withDeviceTimeZone} from './pickers/repeatRules'

/** What a form knows of its record's repeat. */
export interface FormRepeat {
  /** At most one of these two is set. */
  simpleRecurrence: SimpleRecurrence | null
  recurring: RecurringRule | null
  /** Somebody has chosen the rule; that of a series only goes along when its date is moved. */
  isRuleChosen: boolean
  /** Of an occurrence: the changes are for all of its series. */
  isWholeSeries: boolean
}

export const REPEAT_FIELDS = [
  'simpleRecurrence',
  'recurring',
  'isRuleChosen',
  'isWholeSeries',
] as const satisfies (keyof FormRepeat)[]

export const noRepeat: FormRepeat = {
  simpleRecurrence: null,
  recurring: null,
  isRuleChosen: true,
  isWholeSeries: true,
}

export const chooseRule = <Form extends FormRepeat>(
  form: Form,
  rule: RecurringRule | null,
): Form => ({
  ...form,
  recurring: rule,
  simpleRecurrence: null,
  // Whoever presses the repeat that is there already has chosen nothing.
  isRuleChosen: form.isRuleChosen || rule?.rrule !== form.recurring?.rrule,
  isWholeSeries: true,
})

export const chooseSimpleRule = <Form extends FormRepeat>(
  form: Form,
  rule: RecurringRule | null,
): Form => ({
  ...form,
  recurring: null,
  simpleRecurrence: chooseSimpleRecurrence(form.simpleRecurrence, rule),
})

/** The rule when what falls on `from` where the form was opened falls on `to` here. */
export const shiftFormRuleDays = (
  {recurring}: FormRepeat,
  from: string,
  to: string,
): RecurringRule | null =>
  recurring && {...recurring, rrule: shiftRuleDays(recurring.rrule, from, to)}

const LOCAL_DATE = /^\d{4}-\d\d-\d\d/

/** "Every Monday", said on a Thursday, begins on Monday, whatever day the model has worked out. */
export function moveToFirstRuleDay(date: string, {rrule}: RecurringRule): string {
  // Of "the first Monday of each month" only the service knows when that is.
  const isKnown = LOCAL_DATE.test(date) && !/BYSETPOS|BYDAY=[^;]*\d/i.test(rrule)
  return isKnown ? findFirstRuleDay(rrule, date) + date.slice(dayOf(date).length) : date
}

/** The day on which a repeat that would begin in the past begins: the first one of its rule from `day` on. */
export const getFirstRuleDay = (day: Date, rule: RecurringRule): Date =>
  safeDate(moveToFirstRuleDay(toLocalDateInput(day), rule)) ?? day

export const parseDictatedRule = (spoken: unknown): RecurringRule | null =>
  isValidRecurring(spoken)
    ? withDeviceTimeZone({...spoken, dtstart: moveToFirstRuleDay(spoken.dtstart, spoken)})
    : null

/** A spoken rule becomes a repeat of the kind that the form has. */
export const toFormRepeat = (
  {simpleRecurrence}: FormRepeat,
  rule: RecurringRule | null,
): FormRepeat => ({
  ...noRepeat,
  ...(simpleRecurrence
    ? {simpleRecurrence: getSimpleTaskRecurrenceFromRecurring(rule)}
    : {recurring: rule}),
})
