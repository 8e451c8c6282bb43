import {isDateOnly} from '@/data/recurrence/zones'
import {
  type CalendarEvent,
  type Note,
  type RecurringRule,
  type Task,
  TaskStatus,
} from '@/data/types'
import {moveToFirstRuleDay} from '@/editors/formRepeat'
import type {EventEditorPayload, TaskEditorPayload} from '@/editors/types'
import {minutesToTime, timeToMinutes} from '@/i18n/clockTimes'
import {toLocalDateTimeSeconds} from '@/i18n/dates'
import {getDeviceTimeZone} from '@/i18n/locale'
import {toInstant, toInstantReminders} from '@/voice/capture/drafts'
import type {
  SmartCaptureEventDraft,
  SmartCaptureNoteDraft,
  SmartCaptureTaskDraft,
} from '@/voice/capture/types'
import {quickCreateCopy} from './copy'

/**
 * Converts drafts to records. Draft times are in the device's local time; records contain UTC
 * timestamps, so the service's time zone doesn't matter.
 */

/** Drops reminders without a valid time. In a recurring item they are relative and need none. */
const toReminders = ({
  reminders = [],
  recurring,
}: Pick<SmartCaptureTaskDraft, 'reminders' | 'recurring'>) =>
  toInstantReminders(reminders).filter(({remindAt}) => remindAt || recurring)

const withDeviceTimeZone = (rule: RecurringRule | null | undefined) =>
  rule && {...rule, timezone: getDeviceTimeZone()}

/** Returns the start. For "every morning at nine" only the recurrence rule contains it. */
export function getStart({scheduledAt, scheduledHasTime, recurring}: SmartCaptureTaskDraft) {
  if (!recurring) return {scheduledAt, scheduledHasTime}
  return {
    scheduledAt: moveToFirstRuleDay(scheduledAt ?? recurring.dtstart, recurring),
    scheduledHasTime: scheduledAt ? scheduledHasTime : !isDateOnly(recurring.dtstart),
  }
}

export function toTaskFields({id: _id, ...draft}: SmartCaptureTaskDraft): Partial<Task> {
  const start = getStart(draft)
  const scheduledAt = toInstant(start.scheduledAt)
  const deadline = toInstant(draft.deadline)
  return {
    ...draft,
    scheduledAt,
    scheduledHasTime: Boolean(scheduledAt && start.scheduledHasTime),
    deadline,
    deadlineHasTime: Boolean(deadline && draft.deadlineHasTime),
    reminders: toReminders(draft),
    recurring: withDeviceTimeZone(draft.recurring),
  }
}

const ALL_DAY = '--:--'

const LAST_MINUTE = 24 * 60 - 1

/** Returns the default end: one hour later, but on the same day. */
const getDefaultEnd = (start: string) =>
  minutesToTime(Math.min((timeToMinutes(start) ?? 0) + 60, LAST_MINUTE))

export function toEventFields({id: _id, ...draft}: SmartCaptureEventDraft): Partial<CalendarEvent> {
  const {date, start, end, recurring} = draft
  const isTimed = !draft.allDay && start != null && start !== ALL_DAY
  return {
    ...draft,
    ...(date && recurring && {date: moveToFirstRuleDay(date, recurring)}),
    start: isTimed ? start : ALL_DAY,
    end: !isTimed ? ALL_DAY : end && end !== ALL_DAY ? end : getDefaultEnd(start),
    allDay: !isTimed,
    reminders: toReminders(draft),
    recurring: withDeviceTimeZone(recurring),
  }
}

export const toNoteFields = ({
  title,
  text,
  content,
  workspaceId,
}: SmartCaptureNoteDraft): Partial<Note> => ({title, text, content, workspaceId})

/** Converts a draft to a task for the task card and the task editor. */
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

/** Converts a draft to an event for the calendar card. */
export const toCalendarEvent = (draft: SmartCaptureEventDraft, index: number): CalendarEvent => ({
  ...toEventFields(draft),
  id: draft.id || `smart-capture-event-${index}`,
  title: draft.title.trim() || quickCreateCopy.event,
})

/** Converts the task editor's result to a draft, with local times. */
export function toTaskDraft({
  workspace: _workspace,
  ...fields
}: TaskEditorPayload): SmartCaptureTaskDraft {
  const onClock = (date: Date | null) => date && `${toLocalDateTimeSeconds(date)}.000`
  return {
    ...fields,
    scheduledAt: onClock(fields.scheduledAt),
    deadline: onClock(fields.deadline),
    // The editor omits a removed agent, so set null explicitly.
    assigneeAgentId: fields.assigneeAgentId ?? null,
    assigneeAgent: fields.assigneeAgent ?? null,
  }
}

/**
 * Drops the last day, because moving the event by voice would leave it behind. The event becomes
 * one day long.
 */
export const toEventDraft = ({
  workspace: _workspace,
  allDayEndDate: _end,
  ...fields
}: EventEditorPayload): SmartCaptureEventDraft => fields
