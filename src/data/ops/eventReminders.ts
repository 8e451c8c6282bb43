import {sendOnce} from '@/auth/api/sendOnce'
import {buildEventReminderPayload, planEventReminderSync} from '../recurrence/events'
import type {StoreCore} from '../store/core'
import type {Reminder} from '../types'

/** Saves the reminders of an occurrence with its own record. The service stores them separately. */
export async function saveEventReminders(
  core: StoreCore,
  eventId: string,
  wanted: readonly Reminder[],
): Promise<Reminder[]> {
  const path = (id: string) => `/events-reminders/${encodeURIComponent(id)}`
  const send = sendOnce(core.request)
  const reply = await send(`/events-reminders/event/${encodeURIComponent(eventId)}`)
  const existing = Array.isArray(reply) ? (reply as Reminder[]) : []
  const {deleteIds, upserts} = planEventReminderSync(existing, wanted)
  for (const id of deleteIds) await send(path(id), {method: 'DELETE'})
  const kept: Reminder[] = []
  for (const {reminder, existingId} of upserts) {
    const body = JSON.stringify(
      buildEventReminderPayload(reminder, existingId ? undefined : eventId),
    )
    const saved = (await (existingId
      ? send(path(existingId), {method: 'PATCH', body})
      : send('/events-reminders', {method: 'POST', body}))) as Reminder | undefined
    kept.push({...reminder, ...saved, id: saved?.id ?? existingId})
  }
  return kept
}
