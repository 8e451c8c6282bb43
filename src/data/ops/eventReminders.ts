import {buildEventReminderPayload, planEventReminderSync} from '../recurrence/events'
import type {StoreCore} from '../store/core'
import type {Reminder} from '../types'
import {requestWithRetry} from './requestWithRetry'

/** Brings the reminders of an occurrence's own record in line, one request after another. */
export async function saveEventReminders(
  core: StoreCore,
  eventId: string,
  wanted: readonly Reminder[],
): Promise<Reminder[]> {
  const path = (id: string) => `/events-reminders/${encodeURIComponent(id)}`
  const reply = await requestWithRetry(
    core,
    'GET',
    `/events-reminders/event/${encodeURIComponent(eventId)}`,
  )
  const existing = Array.isArray(reply) ? (reply as Reminder[]) : []
  const {deleteIds, upserts} = planEventReminderSync(existing, wanted)
  for (const id of deleteIds) await requestWithRetry(core, 'DELETE', path(id))
  const kept: Reminder[] = []
  for (const {reminder, existingId} of upserts) {
    const saved = (
      existingId
        ? await requestWithRetry(
            core,
            'PATCH',
            path(existingId),
            buildEventReminderPayload(reminder),
          )
        : await requestWithRetry(
            core,
            'POST',
            '/events-reminders',
            buildEventReminderPayload(reminder, eventId),
          )
    ) as Reminder | undefined
    kept.push({...reminder, ...saved, id: saved?.id ?? existingId})
  }
  return kept
}
