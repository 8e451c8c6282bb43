import {isRecord} from '@/auth/api/errors'
import type {SmartCaptureEventDraft, SmartCaptureTaskDraft} from '@/voice/capture/types'

const NOT_COMPARED = ['id', 'createdAt', 'updatedAt']

/** The same text for equal values, in whatever order their fields came. */
const toCanonicalText = (value: unknown): string =>
  JSON.stringify(value, (_key, part: unknown) =>
    isRecord(part)
      ? Object.fromEntries(
          Object.keys(part)
            .filter(name => !NOT_COMPARED.includes(name))
            .sort()
            .map(name => [name, part[name]]),
        )
      : part,
  )

/** Tells whether two drafts without an id say the same. */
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
