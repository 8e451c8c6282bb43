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
 * What drafts become. Whoever speaks of a time means the clock at hand; the records hold instants, so
 * that a service elsewhere keeps the hour that was said.
 */

/** Once, a reminder needs a time that can be read; those of a repeat are distances. */
const toReminders = ({
  reminders = [],
  recurring,
}: Pick<SmartCaptureTaskDraft, 'reminders' | 'recurring'>) =>
  toInstantReminders(reminders).filter(({remindAt}) => remindAt || recurring)

const withDeviceTimeZone = (rule: RecurringRule | null | undefined) =>
  rule && {...rule, timezone: getDeviceTimeZone()}

/** "Every morning at nine" says when only in the repeat. */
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

/** An event without a stated end takes an hour, but doesn't reach into the next day. */
const endAfter = (start: string) =>
  minutesToTime(Math.min((timeToMinutes(start) ?? 0) + 60, LAST_MINUTE))

export function toEventFields({id: _id, ...draft}: SmartCaptureEventDraft): Partial<CalendarEvent> {
  const {date, start, end, recurring} = draft
  const isTimed = !draft.allDay && start != null && start !== ALL_DAY
  return {
    ...draft,
    ...(date && recurring && {date: moveToFirstRuleDay(date, recurring)}),
    start: isTimed ? start : ALL_DAY,
    end: !isTimed ? ALL_DAY : end && end !== ALL_DAY ? end : endAfter(start),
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

/** A draft as the calendar draws it. */
export const toCalendarEvent = (draft: SmartCaptureEventDraft, index: number): CalendarEvent => ({
  ...toEventFields(draft),
  id: draft.id || `smart-capture-event-${index}`,
  title: draft.title.trim() || quickCreateCopy.event,
})

/** What the task editor hands out, as a draft holds it: times of the device's clock. */
export function toTaskDraft({
  workspace: _workspace,
  ...fields
}: TaskEditorPayload): SmartCaptureTaskDraft {
  const onClock = (date: Date | null) => date && `${toLocalDateTimeSeconds(date)}.000`
  return {
    ...fields,
    scheduledAt: onClock(fields.scheduledAt),
    deadline: onClock(fields.deadline),
    // The editor says nothing of an agent that was taken away.
    assigneeAgentId: fields.assigneeAgentId ?? null,
    assigneeAgent: fields.assigneeAgent ?? null,
  }
}

/** Without its last day, which would stay behind when the event is moved by voice: it takes one day. */
export const toEventDraft = ({
  workspace: _workspace,
  allDayEndDate: _end,
  ...fields
}: EventEditorPayload): SmartCaptureEventDraft => fields
