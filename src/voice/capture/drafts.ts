import {safeDate} from '@/i18n/dates'
import {isRecord} from '@/auth/api/errors'
import {textToContent} from '@/data/model/noteContent'
import {isNonEmptyString} from '@/data/recurrence/rules'
import {dayOf, isDateOnly} from '@/data/recurrence/zones'
import type {Reminder} from '@/data/types'
import {padToTwoDigits} from '@/i18n/units'
import {deviceCrypto} from '@/platform/crypto'
import type {SmartCaptureNoteDraft, ToolArguments} from './types'

const DATE = /^\d{4}-\d\d-\d\d$/

function normalizePair(fields: ToolArguments, dateKey: string, hasTimeKey: string) {
  if (!(dateKey in fields) && !(hasTimeKey in fields)) return {}
  const date = fields[dateKey]
  const hasTime = fields[hasTimeKey]
  if (typeof date !== 'string') return {[hasTimeKey]: hasTime}
  if (DATE.test(date)) return {[dateKey]: `${date}T00:00:00.000`, [hasTimeKey]: false}
  // The model sends a time only if the user gave one, but may omit the has-time flag.
  return {[hasTimeKey]: isDateOnly(date) ? hasTime === true : (hasTime ?? true)}
}

/** Returns the time of a rule's start, for example "09:00", or null for an all-day rule. */
export const getRuleTime = (rule: unknown): string | null =>
  isRecord(rule) && typeof rule.dtstart === 'string' && !isDateOnly(rule.dtstart)
    ? (/^\d{4}-\d\d-\d\dT(\d\d:\d\d)/.exec(rule.dtstart)?.[1] ?? null)
    : null

/**
 * For "every week at nine, from Monday", the model may set the date in the task and the time only
 * in the rule.
 */
export function withRuleTime<Fields extends object>(draft: Fields): Fields {
  const {scheduledAt, scheduledHasTime, recurring} = draft as ToolArguments
  const time = getRuleTime(recurring)
  return time && typeof scheduledAt === 'string' && isDateOnly(scheduledAt) && !scheduledHasTime
    ? {...draft, scheduledAt: `${dayOf(scheduledAt)}T${time}`, scheduledHasTime: true}
    : draft
}

/**
 * Without a time the model sends only a date or its midnight. Both become midnight with the
 * has-time flag false.
 */
export const normalizeTaskDraft = <Fields extends object>(draft: Fields): Fields => {
  const fields = draft as ToolArguments
  return withRuleTime({
    ...draft,
    ...normalizePair(fields, 'scheduledAt', 'scheduledHasTime'),
    ...normalizePair(fields, 'deadline', 'deadlineHasTime'),
  })
}

/** Converts a local time to a UTC timestamp. */
export const toInstant = (time: string | null | undefined): string | null =>
  safeDate(time)?.toISOString() ?? null

/** Converts reminders to UTC, so that the service's time zone can't shift them. */
export const toInstantReminders = (reminders: readonly Reminder[]): Reminder[] =>
  reminders.map(({date, ...reminder}) => ({
    ...reminder,
    remindAt: toInstant(reminder.remindAt),
    ...(date && {date: toInstant(date)}),
  }))

// Notes

/** Collapses spaces and removes empty lines. */
export const normalizeDraftText = (text = ''): string =>
  text
    .split('\n')
    .map(line => line.replace(/\s+/g, ' ').trim())
    .filter(line => line !== '')
    .join('\n')

const TITLE_LENGTH = 72

export const makeDraftId = (prefix: string): string => `${prefix}-${deviceCrypto.randomUUID()}`

interface NoteFields {
  id?: unknown
  title?: unknown
  text?: unknown
  workspaceId?: string | null
}

/** Creates a note draft, or merges the model's fields into `existing`. */
export function normalizeNoteDraft(
  args: NoteFields,
  existing?: SmartCaptureNoteDraft,
): SmartCaptureNoteDraft {
  const text =
    typeof args.text === 'string' ? normalizeDraftText(args.text) : (existing?.text ?? '')
  const title = typeof args.title === 'string' ? normalizeDraftText(args.title) : ''
  const givenId = typeof args.id === 'string' && args.id
  return {
    ...existing,
    ...args,
    id: existing?.id ?? (givenId || makeDraftId('note')),
    title: title || existing?.title || text.slice(0, TITLE_LENGTH) || 'Новая заметка',
    text,
    content: text === '' ? {type: 'doc', content: []} : textToContent(text),
  }
}

// IDs and labels

export type DraftKind = 'task' | 'event' | 'note'

export const withSmartCaptureDraftId = <Draft extends object>(
  draft: Draft,
  id: string | undefined,
): Draft => (id ? {...draft, id} : draft)

/** Returns the ID of the draft that a tool call changes. */
export const getSmartCaptureDraftId = ({draftId}: ToolArguments): string | null =>
  isNonEmptyString(draftId) ? draftId : null

export const getCreationKey = (kind: DraftKind, draft: {id?: string}, index: number): string =>
  `${kind}:${draft.id ?? index}`

/** Returns "mm:ss", with more than 59 minutes after an hour. */
export const formatRecordingTime = (seconds: number): string =>
  `${padToTwoDigits(Math.floor(seconds / 60))}:${padToTwoDigits(Math.floor(seconds % 60))}`
