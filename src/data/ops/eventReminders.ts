import {sendOnce} from '@/auth/api/sendOnce'
import type {ApiFetch} from '@/auth/types'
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
  const load = async (apiFetch: ApiFetch) => {
    const reply = await apiFetch(`/events-reminders/event/${encodeURIComponent(eventId)}`)
    return Array.isArray(reply) ? (reply as Reminder[]) : []
  }
  const existing = await load(send)
  const {deleteIds, upserts} = planEventReminderSync(existing, wanted)
  for (const id of deleteIds) await send(path(id), {method: 'DELETE'})
  const kept: Reminder[] = []
  for (const {reminder, existingId} of upserts) {
    const create = sendOnce(core.request, {
      async findResult(read) {
        const knownIds = [...existing, ...kept].map(({id}) => id)
        const isCreated = ({id, kind}: Reminder) => kind === reminder.kind && !knownIds.includes(id)
        return (await load(read)).find(isCreated) ?? false
      },
    })
    const body = JSON.stringify(
      buildEventReminderPayload(reminder, existingId ? undefined : eventId),
    )
    const saved = (await (existingId
      ? send(path(existingId), {method: 'PATCH', body})
      : create('/events-reminders', {method: 'POST', body}))) as Reminder | undefined
    kept.push({...reminder, ...saved, id: saved?.id ?? existingId})
  }
  return kept
}
