import {findFirstRuleDay} from '@/data/recurrence/moves'
import {getSimpleTaskRecurrenceFromRecurring, isValidRecurring} from '@/data/recurrence/rules'
import {dayOf, shiftRuleDays} from '@/data/recurrence/zones'
import {safeDate, toLocalDateInput} from '@/i18n/dates'
import type {RecurringRule, SimpleRecurrence} from '@/data/types'
import {chooseSimpleRecurrence, withDeviceTimeZone} from './pickers/repeatRules'

/** The recurrence fields of a form. */
export interface FormRepeat {
  /** At most one of `simpleRecurrence` and `recurring` is set. */
  simpleRecurrence: SimpleRecurrence | null
  recurring: RecurringRule | null
  /** Whether the user chose the rule. A series' own rule only changes with its dates. */
  isRuleChosen: boolean
  /** For an occurrence: whether the changes apply to the whole series. */
  isWholeSeries: boolean
}

export const REPEAT_FIELDS = [
  'simpleRecurrence',
  'recurring',
  'isRuleChosen',
  'isWholeSeries',
] as const satisfies (keyof FormRepeat)[]

export const emptyFormRepeat: FormRepeat = {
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
  // Selecting the current rule again changes nothing.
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

/** The rule after a change of time zone moved the form's day from `from` to `to`. */
export const shiftFormRuleDays = (
  {recurring}: FormRepeat,
  from: string,
  to: string,
): RecurringRule | null =>
  recurring && {...recurring, rrule: shiftRuleDays(recurring.rrule, from, to)}

const LOCAL_DATE = /^\d{4}-\d\d-\d\d/

/** "Every Monday", dictated on a Thursday, starts on Monday, whichever day the model returns. */
export function moveToFirstRuleDay(date: string, {rrule}: RecurringRule): string {
  // Rules such as "the first Monday of each month" are expanded only by the service.
  const isKnown = LOCAL_DATE.test(date) && !/BYSETPOS|BYDAY=[^;]*\d/i.test(rrule)
  return isKnown ? findFirstRuleDay(rrule, date) + date.slice(dayOf(date).length) : date
}

/** The first day of the rule from `day` on, where a series that would start in the past starts. */
export const getFirstRuleDay = (day: Date, rule: RecurringRule): Date =>
  safeDate(moveToFirstRuleDay(toLocalDateInput(day), rule)) ?? day

export const parseDictatedRule = (spoken: unknown): RecurringRule | null =>
  isValidRecurring(spoken)
    ? withDeviceTimeZone({...spoken, dtstart: moveToFirstRuleDay(spoken.dtstart, spoken)})
    : null

/** Converts a dictated rule to the form's kind of recurrence, simple or full. */
export const toFormRepeat = (
  {simpleRecurrence}: FormRepeat,
  rule: RecurringRule | null,
): FormRepeat => ({
  ...emptyFormRepeat,
  ...(simpleRecurrence
    ? {simpleRecurrence: getSimpleTaskRecurrenceFromRecurring(rule)}
    : {recurring: rule}),
})
