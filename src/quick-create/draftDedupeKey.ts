import {isRecord} from '@/auth/api/errors'
import type {SmartCaptureEventDraft, SmartCaptureTaskDraft} from '@/voice/capture/types'

const IGNORED_FIELDS = ['id', 'createdAt', 'updatedAt']

/** Returns the same JSON for equal values, regardless of the order of their fields. */
const toCanonicalText = (value: unknown): string =>
  JSON.stringify(value, (_key, part: unknown) =>
    isRecord(part)
      ? Object.fromEntries(
          Object.keys(part)
            .filter(name => !IGNORED_FIELDS.includes(name))
            .sort()
            .map(name => [name, part[name]]),
        )
      : part,
  )

/** Returns a key that is equal for drafts with the same content. */
export const getTaskDraftDedupeKey = (task: SmartCaptureTaskDraft): string =>
  toCanonicalText({
    assigneeAgentId: task.assigneeAgentId ?? null,
    assigneeId: task.assigneeId ?? null,
    deadline: task.deadline,
    deadlineHasTime: Boolean(task.deadline && task.deadlineHasTime),
    description: task.description?.trim(),
    durationMinutes: task.durationMinutes ?? null,
    priority: task.priority ?? 'none',
    recurring: task.recurring,
    reminders: task.reminders ?? [],
    scheduledAt: task.scheduledAt,
    scheduledHasTime: Boolean(task.scheduledAt && task.scheduledHasTime),
    simpleRecurrence: task.simpleRecurrence ?? null,
    title: task.title?.trim().toLowerCase(),
    workspaceId: task.workspaceId ?? null,
  })

export const getEventDraftDedupeKey = (event: SmartCaptureEventDraft): string =>
  toCanonicalText({
    allDay: Boolean(event.allDay),
    date: event.date,
    end: event.end,
    location: event.location?.trim(),
    recurring: event.recurring,
    reminders: event.reminders ?? [],
    start: event.start,
    title: event.title?.trim().toLowerCase(),
    type: event.type ?? 'event',
    url: event.url?.trim(),
    workspaceId: event.workspaceId ?? null,
  })
