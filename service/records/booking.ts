/** Booking links: guests without an account book a free time of the link's owner. */
import type {DatabaseSync} from 'node:sqlite'
import {getSettings} from '../accounts/profile'
import {enforceRateLimit} from '../rateLimits'
import {renderHtmlPage} from '../renderHtmlPage'
import {getBrowserLocale, getServiceOrigin} from '../callerInfo'
import type {RequestContext, ServiceModule, ServiceLocale, ServiceContext} from '../types'
import {objectOrEmpty, stringOrEmpty} from '../payload'
import {addEvent, listEvents, parseRequestedRange} from './events'
import {contextForUser} from './contextForUser'
import {localizedError} from './localizedErrors'
import {listOccurrences} from './series'
import {type Fields, findRecord} from './table'
import {
  addDays,
  parseClockTime,
  DAY,
  getStartOfDay,
  wallTimeToInstant,
  toIsoString,
  isSupportedInstant,
  instantToLocalDate,
  MINUTE,
} from './time'

/**
 * In the order of getUTCDay, where Sunday is 0. The names must match those in the workingDays
 * setting.
 */
const WEEKDAYS = ['sun', 'mon', 'tue', 'wed', 'thu', 'fri', 'sat']
/**
 * Start times are at most half an hour apart: a 15-minute booking can start every 15 minutes, a
 * 60-minute one every 30.
 */
const MAX_STEP_MS = 30 * MINUTE
/** Limits the work for a request without an end. */
const MAX_RANGE_MS = 31 * DAY

/**
 * A row of booking_links. The rows also carry createdAt, which this type leaves out.
 */
interface BookingLink {
  id: string
  userId: string
  slug: string
  /**
   * Either "reusable" or "one_time"; a one-time link stops taking new bookings after the first.
   */
  mode: string
  type: string
  title: string
  description: string | null
  durationMinutes: number
  /**
   * Starts as "active", becomes "inactive" when the owner disables the link and "booked" once a
   * one-time link is used. Only "active" accepts new bookings.
   */
  status: string
}

/**
 * `satisfies` makes a missing language a type error while keeping the exact shape of the texts.
 */
const copy = {
  ru: {
    comment: 'Комментарий',
    call: 'Звонок',
    noCall: 'Здесь был бы звонок. Локальный сервис сам не звонит: это страница для проверки.',
  },
  en: {
    comment: 'Comment',
    call: 'Call',
    noCall:
      'The call would be here. The local service makes no calls: this page is for trying things out.',
  },
  es: {
    comment: 'Comentario',
    call: 'Llamada',
    noCall:
      'Aquí estaría la llamada. El servicio local no hace llamadas: esta página es de prueba.',
  },
} satisfies Record<ServiceLocale, unknown>

/**
 * Only a cast, without a check: pass whole rows of booking_links.
 */
const linkFromRow = (row: unknown) => row as BookingLink | undefined

const linkBySlug = (db: DatabaseSync, slug: string) =>
  linkFromRow(db.prepare('SELECT * FROM booking_links WHERE slug = ?').get(slug))

/** Returns the link for owners and guests. Its time zone is the owner's. */
function serializeLink({db, options}: ServiceContext, {userId, description, ...link}: BookingLink) {
  // The owner's id is left out, and the description appears only if there is one.
  return {
    ...link,
    ...(description !== null && {description}),
    publicUrl: `${options.webOrigin ?? options.origin}/book/${link.slug}`,
    timezone: getSettings(db, userId).timezone,
  }
}

/**
 * Milliseconds, with the end excluded. Holds real instants for events, but wall times written as
 * if they were UTC for working hours.
 */
interface Span {
  start: number
  end: number
}

/** Returns the owner's events. All-day events, such as birthdays, don't block the day. */
function busyTimes(owner: ServiceContext, {start, end}: Span): Span[] {
  // The owner's list can hold events that belong to others; those block time only if the owner
  // attends them.
  const involvesOwner = ({userId, attendees}: Fields) =>
    userId === owner.userId || (Array.isArray(attendees) && attendees.includes(owner.userId))
  // Looks a day further back, so that an event from 23:30 to 0:30 still blocks the start of a
  // range that begins at midnight.
  return [
    ...listEvents(owner, start - DAY, end),
    ...listOccurrences(owner, 'event', {from: start - DAY, to: end}),
  ].flatMap(event =>
    event.allDay || !involvesOwner(event)
      ? []
      : [
          {
            start: Date.parse(stringOrEmpty(event.start)),
            end: Date.parse(stringOrEmpty(event.end)),
          },
        ],
  )
}

/** Returns a day's working hours without the break, as wall times. */
function workingHours(settings: Fields, day: string): Span[] {
  const days = settings.workingDays as readonly string[]
  // A date without a time is parsed as UTC, so getUTCDay gives its weekday whatever the server's
  // time zone is.
  if (!days.includes(WEEKDAYS[new Date(day).getUTCDay()]!)) return []
  const midnight = Date.parse(day)
  const span = (from: unknown, to: unknown): Span => {
    const [start, end] = [parseClockTime(from) ?? 0, parseClockTime(to) ?? 0]
    // An end at or before the start falls on the next day: 22:00 to 2:00 lasts four hours, and
    // 9:00 to 9:00 a whole day.
    return {start: midnight + start, end: midnight + end + (end <= start ? DAY : 0)}
  }
  const work = span(settings.workTimeStart, settings.workTimeEnd)
  if (!settings.breakEnabled) return [work]
  const pause = span(settings.breakTimeStart, settings.breakTimeEnd)
  // Work from 9:00 to 18:00 with a break from 13:00 to 14:00 gives 9:00 to 13:00 and 14:00 to
  // 18:00. If the break lies wholly before or after work on the same day, one part ends before it
  // starts, and findFreeStarts finds no time in it.
  return [
    {start: work.start, end: Math.min(work.end, pause.start)},
    {start: Math.max(work.start, pause.end), end: work.end},
  ]
}

/** Returns the possible start times from `start` to before `end`. */
function findFreeStarts(
  owner: ServiceContext,
  {durationMinutes}: BookingLink,
  {start, end}: Span,
): number[] {
  const {db, now, timeZone, userId} = owner
  const settings = getSettings(db, userId)
  const length = durationMinutes * MINUTE
  // A booking that starts just before `end` runs on for its whole length, so events up to that
  // point matter.
  const busy = busyTimes(owner, {start, end: end + length})
  const starts: number[] = []
  // Working hours that end after midnight belong to the previous day.
  let day = addDays(instantToLocalDate(timeZone, start), -1)
  for (; getStartOfDay(timeZone, day) < end; day = addDays(day, 1)) {
    for (const hours of workingHours(settings, day)) {
      const step = Math.min(length, MAX_STEP_MS)
      // The whole booking has to fit: 60 minutes between 9:00 and 13:00 can start at 12:00 at the
      // latest.
      for (let wallTime = hours.start; wallTime + length <= hours.end; wallTime += step) {
        // Each wall time is converted separately, so the offset is right on both sides of a clock
        // change. From here on, only instants are compared.
        const startTime = wallTimeToInstant(timeZone, wallTime)
        // Touching is allowed: an event that ends at 10:30 leaves 10:30 free.
        const isFree = busy.every(
          other => other.end <= startTime || other.start >= startTime + length,
        )
        if (startTime >= start && startTime < end && startTime > now() && isFree)
          starts.push(startTime)
      }
    }
  }
  // An instant reached twice counts once. The comparator is needed because toSorted would
  // otherwise compare the numbers as text.
  return [...new Set(starts)].toSorted((one, other) => one - other)
}

function requireActiveLink(context: RequestContext) {
  const link = linkBySlug(context.db, context.params.slug!)
  // Unknown, disabled and used links give the same answer.
  if (link?.status !== 'active') throw localizedError(context, 404, 'linkGone')
  return link
}

function listFreeTimes(context: RequestContext) {
  const link = requireActiveLink(context)
  const {from, to} = parseRequestedRange(context)
  // Past times are cut off first, so the 31 days count from now if the requested range began
  // earlier.
  const start = Math.max(from, context.now())
  const end = Math.min(to, start + MAX_RANGE_MS)
  // Settings, events and time zone must be those of the link's owner, not of the guest who asks.
  return {
    slots: findFreeStarts(contextForUser(context, link.userId), link, {start, end}).map(
      startTime => ({
        startAt: toIsoString(startTime),
        endAt: toIsoString(startTime + link.durationMinutes * MINUTE),
      }),
    ),
  }
}

function parseGuest(context: RequestContext) {
  const guest = objectOrEmpty(objectOrEmpty(context.request.body).guest)
  // Trims before measuring, so surrounding spaces don't count towards the limit. The error names
  // the field.
  const text = (name: string, limit: number) => {
    const value = stringOrEmpty(guest[name]).trim()
    if (value.length > limit) throw localizedError(context, 400, 'invalid', name)
    return value
  }
  const [name, email, comment] = [text('name', 120), text('email', 254), text('comment', 1000)]
  if (!name) throw localizedError(context, 400, 'invalid', 'name')
  // A rough check of the shape: one @, no spaces and a dot inside the domain. "a@b" is refused.
  if (!/^[^\s@]+@[^\s@]+\.[^\s@]+$/.test(email))
    throw localizedError(context, 400, 'invalid', 'email')
  return {name, email, comment}
}

function confirmationOf({db}: ServiceContext, bookingId: string, eventId: string) {
  // The event must exist. Both calls in `book` ensure this: findBooking joins only events that
  // aren't deleted, and a new booking has just added its own.
  const {start, end, url} = findRecord(db, 'event', eventId)!.fields
  return {bookingId, event: {id: eventId, startAt: start, endAt: end, joinUrl: url}}
}

/** Finds an earlier booking of the same guest and time, for retries after a lost reply. */
function findBooking({db}: ServiceContext, link: BookingLink, startsAt: string, email: string) {
  // If the owner has deleted the event, the earlier booking no longer counts, and the same guest
  // can book that time again.
  return db
    .prepare(
      `SELECT bookings.id, eventId FROM bookings JOIN records
          ON records.kind = 'event' AND records.id = eventId AND deletedAt IS NULL
        WHERE linkId = ? AND startsAt = ? AND guestEmail = ?`,
    )
    .get(link.id, startsAt, email.toLowerCase()) as {id: string; eventId: string} | undefined
}

function book(context: RequestContext) {
  const {db, newId, params, request} = context
  // Accepts a link in any status at first, because a guest who retries on a one-time link finds it
  // already "booked".
  const link = linkBySlug(db, params.slug!)
  if (!link) throw localizedError(context, 404, 'linkGone')
  const {name, email, comment} = parseGuest(context)
  const startTime = Date.parse(stringOrEmpty(objectOrEmpty(request.body).startsAt))
  if (!isSupportedInstant(startTime)) throw localizedError(context, 400, 'invalid', 'startsAt')
  // One notation for each instant: 11:00+01:00 and 10:00Z become the same text, which findBooking
  // compares.
  const startsAt = toIsoString(startTime)

  const existing = findBooking(context, link, startsAt, email)
  // Must come before the checks for an active link and a free time, since the guest's own booking
  // would make both fail. The reply has no 201, as nothing was created.
  if (existing) return confirmationOf(context, existing.id, existing.eventId)
  requireActiveLink(context)
  const owner = contextForUser(context, link.userId)
  // A range of one millisecond admits only this exact start. A time between the offered ones, such
  // as 10:07, is refused like a taken one.
  if (findFreeStarts(owner, link, {start: startTime, end: startTime + 1}).length === 0) {
    throw localizedError(context, 409, 'slotTaken')
  }

  // Reached only by new bookings of a free time, so retries and taken times don't use up the
  // limits.
  enforceRateLimit(context, 'bookingOfLink', link.id)
  enforceRateLimit(context, 'bookingOfGuest', email.toLowerCase())
  // Added in the owner's context, so the event is theirs and the comment's label is in their
  // language, not the guest's.
  const event = addEvent(owner, {
    title: `${link.title}: ${name}`,
    type: link.type,
    date: startsAt,
    start: startsAt,
    end: toIsoString(startTime + link.durationMinutes * MINUTE),
    description: [
      `${name}, ${email}`,
      ...(comment ? [`${copy[owner.locale].comment}: ${comment}`] : []),
    ].join('\n'),
    url: link.type === 'call' ? `${getServiceOrigin(context)}/calls/${newId()}` : null,
  })
  const id = newId()
  // Values go in by position and must follow the column order of the schema. The email is in lower
  // case because findBooking searches for it that way.
  db.prepare('INSERT INTO bookings VALUES (?, ?, ?, ?, ?)').run(
    id,
    link.id,
    event.id,
    startsAt,
    email.toLowerCase(),
  )
  if (link.mode === 'one_time') {
    db.prepare("UPDATE booking_links SET status = 'booked' WHERE id = ?").run(link.id)
  }
  return {status: 201, body: confirmationOf(context, id, event.id)}
}

function createLink(context: RequestContext) {
  const {db, newId, now, randomBytes, request, userId} = context
  const body = objectOrEmpty(request.body)
  // Compares strictly, so a duration has to be the number 60; the text "60" is refused. The cast
  // to string is only for the type.
  const oneOf = (name: string, values: readonly unknown[]) => {
    if (!values.includes(body[name])) throw localizedError(context, 400, 'invalid', name)
    return body[name] as string
  }
  const title = stringOrEmpty(body.title).trim()
  if (!title) throw localizedError(context, 400, 'titleMissing')
  if (title.length > 120) throw localizedError(context, 400, 'invalid', 'title')
  // The arguments are evaluated before the statement runs, so an invalid mode, type or duration
  // throws before anything is inserted.
  const link = db
    .prepare(
      `INSERT INTO booking_links
          (id, userId, slug, mode, type, title, description, durationMinutes, status, createdAt)
        VALUES (?, ?, ?, ?, ?, ?, ?, ?, 'active', ?) RETURNING *`,
    )
    .get(
      newId(),
      userId,
      // Whoever knows the slug can book, so it must be unguessable.
      Buffer.from(randomBytes(12)).toString('base64url'),
      oneOf('mode', ['reusable', 'one_time']),
      oneOf('type', ['event', 'call']),
      title,
      stringOrEmpty(body.description).trim().slice(0, 500) || null,
      oneOf('durationMinutes', [15, 30, 45, 60]),
      now(),
    )
  return {status: 201, body: serializeLink(context, linkFromRow(link)!)}
}

function changeLink(context: RequestContext) {
  const {db, params, request, userId} = context
  // Disabling is the only change allowed; a link can't be activated again here.
  if (objectOrEmpty(request.body).status !== 'inactive')
    throw localizedError(context, 400, 'invalid', 'status')
  // The condition on userId and RETURNING check the owner and change the row in one step. No row
  // back means an unknown id or another owner.
  const link = db
    .prepare("UPDATE booking_links SET status = 'inactive' WHERE id = ? AND userId = ? RETURNING *")
    .get(params.id!, userId)
  if (!link) throw localizedError(context, 404, 'linkGone')
  return serializeLink(context, linkFromRow(link)!)
}

/**
 * Bookings go with their link, and links with their user. A booking's eventId has no foreign key,
 * so it can outlive its event, which is why findBooking joins the records.
 */
export const booking: ServiceModule = {
  schema: `
    CREATE TABLE IF NOT EXISTS booking_links (
      id TEXT PRIMARY KEY, userId TEXT NOT NULL REFERENCES users (id) ON DELETE CASCADE,
      slug TEXT NOT NULL UNIQUE, mode TEXT NOT NULL, type TEXT NOT NULL, title TEXT NOT NULL,
      description TEXT, durationMinutes INTEGER NOT NULL, status TEXT NOT NULL,
      createdAt INTEGER NOT NULL
    );
    CREATE INDEX IF NOT EXISTS booking_links_by_user ON booking_links (userId);
    CREATE TABLE IF NOT EXISTS bookings (
      id TEXT PRIMARY KEY, linkId TEXT NOT NULL REFERENCES booking_links (id) ON DELETE CASCADE,
      eventId TEXT NOT NULL, startsAt TEXT NOT NULL, guestEmail TEXT NOT NULL
    );
    CREATE INDEX IF NOT EXISTS bookings_by_link ON bookings (linkId, startsAt);
  `,
  routes: [
    {
      method: 'GET',
      path: '/booking-links',
      // Newest first; rowid decides between links created in the same millisecond.
      handle: context =>
        context.db
          .prepare(
            'SELECT * FROM booking_links WHERE userId = ? ORDER BY createdAt DESC, rowid DESC',
          )
          .all(context.userId)
          .map(row => serializeLink(context, linkFromRow(row)!)),
    },
    {method: 'POST', path: '/booking-links', handle: createLink},
    {method: 'PATCH', path: '/booking-links/:id', handle: changeLink},
    {
      method: 'GET',
      path: '/booking-links/:slug',
      isPublic: true,
      // Links in any status are returned, so that a guest can be told that one is used or
      // disabled.
      handle(context) {
        const link = linkBySlug(context.db, context.params.slug!)
        if (!link) throw localizedError(context, 404, 'linkGone')
        return serializeLink(context, link)
      },
    },
    {
      method: 'GET',
      path: '/booking-links/:slug/availability',
      isPublic: true,
      handle: listFreeTimes,
    },
    {method: 'POST', path: '/booking-links/:slug/bookings', isPublic: true, handle: book},
    {
      method: 'GET',
      path: '/calls/:id',
      isPublic: true,
      // Shows the same page for any id. The language comes from the browser, because a guest has
      // no settings.
      handle({request}) {
        const locale = getBrowserLocale(request)
        const {call, noCall} = copy[locale]
        return renderHtmlPage(locale, call, `<h1>${call}</h1><p>${noCall}</p>`)
      },
    },
  ],
}
