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
  /** True if the user must connect Google again before events can be synced. */
  needsReconnect: boolean
}

export async function getGoogleCalendarStatus(apiFetch: ApiFetch): Promise<GoogleCalendarStatus> {
  const reply = await apiFetch('/google-calendar/status')
  // A Wi-Fi login page, for example, must not be read as "not connected".
  if (!isRecord(reply)) throw new Error('Invalid Google Calendar status')
  return {
    connected: reply.connected === true,
    googleEmail: plainText(reply.googleEmail),
    connectedAt: plainText(reply.connectedAt),
    lastSyncedAt: plainText(reply.lastSyncedAt),
    needsReconnect: reply.needsReconnect === true,
  }
}

/** Fetches the URL of Google's consent page, which redirects to `redirectUri`. */
export const getGoogleCalendarAuthorizationUrl = (apiFetch: ApiFetch, redirectUri: string) =>
  apiFetch(`/google-calendar/auth-url?redirectUri=${encodeURIComponent(redirectUri)}`) as Promise<
    {url?: string} | undefined
  >

/** ISO timestamps. The service chooses a default for a missing bound. */
interface GoogleCalendarSyncRange {
  timeMin?: string
  timeMax?: string
}

/** Makes the service sync the user's Google Calendar. A 401 doesn't end the session. */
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

/** Returns the range of days that a calendar view shows. */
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
