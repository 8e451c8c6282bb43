import {isRecord} from '@/auth/api/errors'
import type {ApiFetch} from '@/auth/types'
import {type CalendarViewMode} from '@/data/calendar/dates'
import {plainText} from '@/data/replyFields'
import {addDays, addMonths, endOfWeek, startOfDay, startOfMonth, startOfWeek} from '@/i18n/dates'

export interface GoogleCalendarStatus {
  connected: boolean
  googleEmail: string
  connectedAt: string
  lastSyncedAt: string
  /** Google wants to be asked again before anything more is read. */
  needsReconnect: boolean
}

export async function getGoogleCalendarStatus(apiFetch: ApiFetch): Promise<GoogleCalendarStatus> {
  const reply = await apiFetch('/google-calendar/status')
  // The page of a hotel's network, for example, must not read as "not connected".
  if (!isRecord(reply)) throw new Error('The reply is no status')
  return {
    connected: reply.connected === true,
    googleEmail: plainText(reply.googleEmail),
    connectedAt: plainText(reply.connectedAt),
    lastSyncedAt: plainText(reply.lastSyncedAt),
    needsReconnect: reply.needsReconnect === true,
  }
}

/** Where the user allows the service to read the calendar; the page ends at `redirectUri`. */
export const getGoogleCalendarAuthorizationUrl = (apiFetch: ApiFetch, redirectUri: string) =>
  apiFetch(`/google-calendar/auth-url?redirectUri=${encodeURIComponent(redirectUri)}`) as Promise<
    {url?: string} | undefined
  >

/** Instants. A bound that is left out is the service's to choose. */
interface GoogleCalendarSyncRange {
  timeMin?: string
  timeMax?: string
}

/** Has the service read the user's Google Calendar. A refusal never ends the session. */
export function syncGoogleCalendar(
  apiFetch: ApiFetch,
  {timeMin, timeMax}: GoogleCalendarSyncRange = {},
): Promise<unknown> {
  const query = new URLSearchParams()
  if (timeMin) query.set('timeMin', timeMin)
  if (timeMax) query.set('timeMax', timeMax)
  const range = query.toString()
  return apiFetch(`/google-calendar/sync${range && `?${range}`}`, {
    method: 'POST',
    preserveSessionOnUnauthorized: true,
  })
}

/** From the first day that a view of the calendar shows to the end of its last one. */
export function getGoogleCalendarVisibleSyncRange({
  selectedDate,
  viewMode,
}: {
  selectedDate: Date
  viewMode: CalendarViewMode
}): Required<GoogleCalendarSyncRange> {
  const range = (first: Date, last: Date) => ({
    timeMin: first.toISOString(),
    timeMax: new Date(addDays(startOfDay(last), 1).getTime() - 1).toISOString(),
  })
  if (viewMode === 'day') return range(startOfDay(selectedDate), selectedDate)
  if (viewMode === 'week') return range(startOfWeek(selectedDate), endOfWeek(selectedDate))
  const lastDay = addDays(addMonths(selectedDate, 1), -1)
  return range(startOfWeek(startOfMonth(selectedDate)), endOfWeek(lastDay))
}
