import {
  ApiError,
  getUserFacingMessage,
  isRecord,
  normalizeApiUrl,
  parseApiResponse,
  UserFacingError,
} from '@/auth/api/errors'
import {parseUrl} from '@/auth/api/origin'
import {request} from '@/auth/api/request'
import {sendOnce, type UnansweredWrites} from '@/auth/api/sendOnce'
import {WEB_URL} from '@/auth/api/settings'
import {enforceTimeout} from '@/auth/api/timeout'
import type {ApiFetch} from '@/auth/types'
import {findListField, objectOrEmpty, readEach} from '@/data/replyFields'
import {
  nullableNumber,
  listOf,
  nullableText,
  oneOf,
  objectOf,
  text,
} from '@/data/store/coerceRecords'
import {systemCopy} from '@/i18n/systemCopy'

/** The kinds of booking links, in display order. */
export const BOOKING_LINK_MODES = ['reusable', 'one_time'] as const
export const BOOKING_LINK_TYPES = ['event', 'call'] as const
/** The meeting durations that a link's owner can choose, in minutes. */
export const BOOKING_LINK_DURATIONS = [15, 30, 45, 60] as const

export type BookingLinkMode = (typeof BOOKING_LINK_MODES)[number]
export type BookingLinkType = (typeof BOOKING_LINK_TYPES)[number]
export type BookingLinkDuration = (typeof BOOKING_LINK_DURATIONS)[number]

/** A link through which guests without an account book a time in the owner's calendar. */
export interface BookingLink {
  id: string
  slug: string
  publicUrl?: string
  title: string
  description?: string
  mode: BookingLinkMode
  type: BookingLinkType
  durationMinutes: number
  /** "booked" is a one-time link that has been used. Only active links accept bookings. */
  status: 'active' | 'booked' | 'inactive'
  /** The owner's time zone, in which days and times are shown. */
  timezone?: string
}

export interface BookingLinkCreateRequest {
  mode: BookingLinkMode
  type: BookingLinkType
  durationMinutes: BookingLinkDuration
  title: string
  description?: string
}

export interface BookingSlot {
  /** Timestamp as sent by the service; unique within a list. */
  startAt: string
  endAt?: string | null
}

export interface PublicBookingRequest {
  startsAt: string
  guest: {name: string; email: string; comment?: string}
}

export interface BookingConfirmation {
  bookingId: string | null
  event: {
    id: string | null
    startAt: string | null
    endAt: string | null
    /** An http or https URL. */
    joinUrl: string | null
  }
}

const readLink = objectOf({
  id: text,
  slug: text,
  publicUrl: nullableText,
  title: text,
  description: nullableText,
  mode: oneOf(BOOKING_LINK_MODES, 'reusable'),
  type: oneOf(BOOKING_LINK_TYPES, 'event'),
  durationMinutes: nullableNumber,
  status: oneOf(['active', 'booked', 'inactive'], 'inactive'),
  timezone: nullableText,
}) as (reply: unknown) => BookingLink | null
const readLinks = listOf(readLink) as (list: unknown) => BookingLink[]

/** Throws if the response isn't a link, for example a proxy's error page. */
function requireLink(reply: unknown): BookingLink {
  const link = readLink(reply)
  if (!link) throw new UserFacingError(systemCopy.bookingApi.genericError)
  return link
}

// Requests of the owner

export const listBookingLinks = async (apiFetch: ApiFetch): Promise<BookingLink[]> =>
  normalizeBookingLinkList(await apiFetch('/booking-links'))

/** Returns null if the reply doesn't contain the new link. The list then does. */
export async function createBookingLink(
  apiFetch: ApiFetch,
  {mode, type, durationMinutes, title, description}: BookingLinkCreateRequest,
): Promise<BookingLink | null> {
  const trimmedDescription = description?.trim()
  const body = {
    mode,
    type,
    durationMinutes,
    title: title.trim(),
    ...(trimmedDescription && {description: trimmedDescription}),
  }
  const options = {method: 'POST', body: JSON.stringify(body)}
  const link = readLink(await apiFetch('/booking-links', options))
  return link?.id ? link : null
}

/** Creates a link only once, even if a reply is lost. `known` are the links from before. */
export function createBookingLinkOnce(
  apiFetch: ApiFetch,
  created: BookingLinkCreateRequest,
  {known, unansweredWrites}: {known: readonly BookingLink[]; unansweredWrites: UnansweredWrites},
): Promise<BookingLink | null> {
  const isCreated = (link: BookingLink) =>
    known.every(({id}) => id !== link.id) &&
    link.status === 'active' &&
    link.title === created.title.trim() &&
    link.mode === created.mode &&
    link.type === created.type &&
    link.durationMinutes === created.durationMinutes
  const send = sendOnce(apiFetch, {
    unansweredWrites,
    findResult: async read => (await listBookingLinks(read)).find(isCreated) ?? false,
  })
  return createBookingLink(send, created)
}

/** Disables the link and returns it, even if the response doesn't contain it. */
export async function deactivateBookingLink(
  apiFetch: ApiFetch,
  link: BookingLink,
): Promise<BookingLink> {
  const options = {method: 'PATCH', body: JSON.stringify({status: 'inactive'})}
  const reply = await apiFetch(`/booking-links/${encodeURIComponent(link.id)}`, options)
  const disabled = readLink(reply)
  return disabled?.id ? disabled : {...link, status: 'inactive'}
}

// Requests of the guest, which contain no credentials even if a user is signed in

function publicEndpoint(apiUrl: string, path: string): string {
  const origin = normalizeApiUrl(apiUrl)
  if (!origin) throw new UserFacingError(systemCopy.bookingApi.noServerUrl)
  return `${origin}/${path.replace(/^\/+/, '')}`
}

const fetchAsGuest = enforceTimeout(async (url, options) => {
  const headers = new Headers(options?.headers)
  headers.set('Accept', 'application/json')
  const response = await request(url, {...options, credentials: 'omit', headers})
  return parseApiResponse(response)
})

const publicFetch = async (apiUrl: string, path: string, options?: Parameters<ApiFetch>[1]) =>
  fetchAsGuest(publicEndpoint(apiUrl, path), options)

const pathOf = (slug: string) => `/booking-links/${encodeURIComponent(slug)}`

export const getPublicBookingLink = async (apiUrl: string, slug: string): Promise<BookingLink> =>
  requireLink(await publicFetch(apiUrl, pathOf(slug)))

/** Returns the free times from `from` (inclusive) to `to` (exclusive). */
export async function getPublicBookingAvailability(
  apiUrl: string,
  slug: string,
  from: string,
  to: string,
): Promise<BookingSlot[]> {
  const range = new URLSearchParams({from, to}).toString()
  return normalizeBookingSlots(await publicFetch(apiUrl, `${pathOf(slug)}/availability?${range}`))
}

export async function createPublicBooking(
  apiUrl: string,
  slug: string,
  {startsAt, guest: {name, email, comment}}: PublicBookingRequest,
): Promise<BookingConfirmation> {
  const reply = await publicFetch(apiUrl, `${pathOf(slug)}/bookings`, {
    method: 'POST',
    headers: {'Content-Type': 'application/json'},
    body: JSON.stringify({startsAt, guest: {name, email, ...(comment && {comment})}}),
  })
  return normalizePublicBookingConfirmation(reply)
}

/** Returns the URL to share with guests. */
export function getBookingLinkPublicUrl({
  publicUrl,
  slug,
}: Pick<BookingLink, 'publicUrl' | 'slug'>): string {
  return publicUrl?.trim() || `${normalizeApiUrl(WEB_URL)}/book/${encodeURIComponent(slug)}`
}

// Responses

export const normalizeBookingLinkList = (reply: unknown): BookingLink[] =>
  readLinks(isRecord(reply) ? reply.items : reply)

function readSlot(entry: unknown): BookingSlot | null {
  if (typeof entry === 'string') return entry.trim() ? {startAt: entry} : null
  if (!isRecord(entry)) return null
  const startAt = [entry.startAt, entry.start, entry.date].find(value => typeof value === 'string')
  if (!startAt) return null
  return {startAt, endAt: typeof entry.endAt === 'string' ? entry.endAt : null}
}

export function normalizeBookingSlots(reply: unknown): BookingSlot[] {
  const list = isRecord(reply) ? findListField(reply, ['slots', 'items', 'availability']) : reply
  const slots = new Map(readEach(list, readSlot).map(slot => [slot.startAt, slot]))
  return [...slots.values()].sort((one, other) => one.startAt.localeCompare(other.startAt))
}

const readText = (value: unknown): string | null =>
  (typeof value === 'string' && value.trim()) || null

function readHttpUrl(value: unknown): string | null {
  const text = readText(value)
  return text && /^https?:$/.test(parseUrl(text)?.protocol ?? '') ? text : null
}

export function normalizePublicBookingConfirmation(reply: unknown): BookingConfirmation {
  const outer = objectOrEmpty(reply)
  const event = isRecord(outer.event) ? outer.event : outer
  if (Object.keys(event).length === 0) {
    throw new UserFacingError(systemCopy.bookingApi.incompleteConfirmation)
  }
  return {
    bookingId: readText(outer.bookingId) ?? readText(outer.id),
    event: {
      id: readText(event.id),
      startAt: readText(event.startAt) ?? readText(event.startsAt),
      endAt: readText(event.endAt),
      joinUrl: readHttpUrl(event.joinUrl),
    },
  }
}

// Errors

/** Returns whether another guest has booked the time first. */
export const isBookingConflict = (error: unknown): boolean =>
  error instanceof ApiError && error.status === 409

export function getBookingErrorMessage(
  error: unknown,
  fallback = systemCopy.bookingApi.genericError,
): string {
  if (error instanceof ApiError && error.status === 404) return systemCopy.bookingApi.linkGone
  if (isBookingConflict(error)) return systemCopy.bookingApi.slotTaken
  return getUserFacingMessage(error, fallback)
}
