import {minutesToTime, safeDate, timeToMinutes} from '@/calendar/dates'
import {
  type CalendarEvent,
  type Note,
  type RecurringRule,
  type Reminder,
  type Task,
  TaskStatus,
} from '@/data/types'
import {getDeviceTimeZone} from '@/i18n/locale'
import type {
  DraftReminder,
  SmartCaptureEventDraft,
  SmartCaptureNoteDraft,
  SmartCaptureTaskDraft,
} from '../capture/types'
import {quickCreateCopy} from './copy'

/**
 * What drafts become. Whoever speaks of a time means the clock at hand; the records hold instants, so
 * that a service elsewhere keeps the hour that was said.
 */

const toInstant = (time: string | null | undefined) => safeDate(time)?.toISOString() ?? null

/** A reminder without a time that can be read would never fire. */
const toReminders = (reminders: readonly DraftReminder[] | undefined): Reminder[] | undefined =>
  reminders?.flatMap(({date, ...reminder}) => {
    const remindAt = toInstant(reminder.remindAt)
    const start = toInstant(date)
    return remindAt ? {...reminder, remindAt, ...(start && {date: start})} : []
  })

const onDeviceClock = (rule: RecurringRule | null | undefined) =>
  rule && {...rule, timezone: getDeviceTimeZone()}

export function toTaskFields({id: _id, ...draft}: SmartCaptureTaskDraft): Partial<Task> {
  const scheduledAt = toInstant(draft.scheduledAt)
  const deadline = toInstant(draft.deadline)
  return {
    ...draft,
    scheduledAt,
    scheduledHasTime: Boolean(scheduledAt && draft.scheduledHasTime),
    deadline,
    deadlineHasTime: Boolean(deadline && draft.deadlineHasTime),
    reminders: toReminders(draft.reminders),
    recurring: onDeviceClock(draft.recurring),
  }
}

const ALL_DAY = '--:--'

const LAST_MINUTE = 24 * 60 - 1

/** An event without a stated end takes an hour, but doesn't reach into the next day. */
const endAfter = (start: string) =>
  minutesToTime(Math.min((timeToMinutes(start) ?? 0) + 60, LAST_MINUTE))

export function toEventFields({id: _id, ...draft}: SmartCaptureEventDraft): Partial<CalendarEvent> {
  const {start, end} = draft
  const isTimed = !draft.allDay && start != null && start !== ALL_DAY
  return {
    ...draft,
    start: isTimed ? start : ALL_DAY,
    end: !isTimed ? ALL_DAY : end && end !== ALL_DAY ? end : endAfter(start),
    allDay: !isTimed,
    reminders: toReminders(draft.reminders),
    recurring: onDeviceClock(draft.recurring),
  }
}

export const toNoteFields = ({
  title,
  text,
  content,
  workspaceId,
}: SmartCaptureNoteDraft): Partial<Note> => ({title, text, content, workspaceId})

/** A draft as a task's card and the task editor show it. */
export const toSmartCaptureTaskListCardTask = (
  draft: SmartCaptureTaskDraft,
  index: number,
): Task => ({
  ...toTaskFields(draft),
  id: draft.id || `smart-capture-task-${index}`,
  title: draft.title.trim() || quickCreateCopy.task,
  status: draft.status ?? TaskStatus.Today,
  priority: draft.priority ?? 'none',
  workspaceId: draft.workspaceId ?? null,
})
