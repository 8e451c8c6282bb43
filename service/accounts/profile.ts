/** User profiles and settings. */
import type {DatabaseSync} from 'node:sqlite'
import {serviceError} from '../serviceError'
import {storeMedia} from '../media'
import {getFirstEntryOnboarding, getTutorial} from '../onboarding'
import {
  flag,
  list,
  parseObjectField,
  parseFields,
  type FieldParser,
  text,
} from '../records/fieldParsers'
import {localizedError} from '../records/localizedErrors'
import {parseClockTime} from '../records/time'
import {getFingerprint, getServiceOrigin, parseLocale, parseTimeZone} from '../callerInfo'
import type {RequestContext, ServiceModule, UploadedFile} from '../types'
import {objectOrEmpty, requireBodyFields, stringOrEmpty} from '../payload'

/** Returns the profile for the app. `firstEntryOnboarding` holds the choices made on this device. */
export function getProfile(db: DatabaseSync, userId: string, fingerprint: string) {
  const user = db.prepare('SELECT * FROM users WHERE id = ?').get(userId)
  if (!user) throw serviceError(401, 'The account is gone')
  const [firstName = '', ...lastNames] = (user.name as string).split(' ')
  return {
    id: userId,
    email: user.email ?? '',
    name: user.name,
    firstName,
    lastName: lastNames.join(' '),
    avatarUrl: user.avatarUrl,
    authProviders: db
      .prepare('SELECT provider, providerUserId FROM user_providers WHERE userId = ?')
      .all(userId),
    // Absent until the user has chosen.
    ...(user.aiProcessingEnabled === null
      ? {}
      : {aiProcessingEnabled: user.aiProcessingEnabled === 1}),
    onboarding: getTutorial(db, userId),
    firstEntryOnboarding: getFirstEntryOnboarding(db, userId, fingerprint),
  }
}

/**
 * Identifies an account on pages outside of the app. Names aren't used, because anybody can choose any name.
 */
export function getAccountLabel(db: DatabaseSync, userId: string) {
  const row = db
    .prepare(
      `SELECT coalesce(email, providerUserId, id) AS label
        FROM users LEFT JOIN user_providers ON userId = id AND provider = 'telegram' WHERE id = ?`,
    )
    .get(userId)
  return stringOrEmpty(row?.label)
}

const defaultSettings = {
  botStatus: 'none',
  lang: 'ru',
  timezone: 'UTC',
  notificationsEnabled: true,
  deadlineNotificationsEnabled: true,
  calendarNotificationsEnabled: true,
  systemNotificationsEnabled: true,
  dailyReportsEnabled: true,
  pwaNotificationsEnabled: false,
  telegramNotificationsEnabled: false,
  emailNotificationsEnabled: false,
  weekStartsOn: 'monday',
  timeFormat: '24h',
  workingDays: ['mon', 'tue', 'wed', 'thu', 'fri'],
  workTimeStart: '09:00',
  workTimeEnd: '18:00',
  breakEnabled: false,
  breakTimeStart: '13:00',
  breakTimeEnd: '14:00',
  preferredDailyLoad: '8h',
  pwaSettings: {workspace: null, calendar: null, notes: null, tasks: null},
}

export function getSettings(db: DatabaseSync, userId: string): Record<string, unknown> {
  const row = db.prepare('SELECT settings FROM user_settings WHERE userId = ?').get(userId)
  const settings = {...defaultSettings, ...(row ? JSON.parse(row.settings as string) : {})}
  // The app shows the default week if no working days are set, so bookings use it, too.
  return Array.isArray(settings.workingDays) && settings.workingDays.length > 0
    ? settings
    : {...settings, workingDays: defaultSettings.workingDays}
}

/** Returns the locale and time zone from the user's settings, for work without a request. */
export function getAccountRegion(db: DatabaseSync, userId: string) {
  const {lang, timezone} = getSettings(db, userId)
  return {locale: parseLocale(lang), timeZone: parseTimeZone(timezone)}
}

export const MAX_NAME_LENGTH = 200

function changeProfile(context: RequestContext) {
  const {db, userId} = context
  const {name, aiProcessingEnabled} = requireBodyFields(context)
  if (typeof name === 'string' && name.trim()) {
    if (name.length > MAX_NAME_LENGTH) throw localizedError(context, 400, 'invalid', 'name')
    db.prepare('UPDATE users SET name = ? WHERE id = ?').run(name.trim(), userId)
  }
  if (typeof aiProcessingEnabled === 'boolean') {
    db.prepare('UPDATE users SET aiProcessingEnabled = ? WHERE id = ?').run(
      Number(aiProcessingEnabled),
      userId,
    )
  }
  return getProfile(db, userId, getFingerprint(context.request))
}

const AVATAR_TYPES = ['image/jpeg', 'image/png', 'image/webp']
const MAX_AVATAR_BYTES = 5 * 1024 * 1024

function changeAvatar(context: RequestContext) {
  const {db, request, userId} = context
  const {type, bytes} = objectOrEmpty(requireBodyFields(context).file) as Partial<UploadedFile>
  if (!AVATAR_TYPES.includes(type ?? '')) throw serviceError(415, 'The picture has another format')
  if (!bytes || bytes.length > MAX_AVATAR_BYTES) throw serviceError(413, 'The picture is too large')
  const {url} = storeMedia(context, 'image')
  db.prepare('UPDATE users SET avatarUrl = ? WHERE id = ?').run(
    getServiceOrigin(context) + url,
    userId,
  )
  return getProfile(db, userId, getFingerprint(request))
}

/** Merges `change` into the settings. Nested objects are replaced, not merged. */
export function saveSettings({db}: Pick<RequestContext, 'db'>, userId: string, change: object) {
  const settings = {...getSettings(db, userId), ...change}
  db.prepare('INSERT OR REPLACE INTO user_settings VALUES (?, ?)').run(
    userId,
    JSON.stringify(settings),
  )
  return settings
}

const clockTimeParser: FieldParser = value =>
  parseClockTime(value) === undefined ? undefined : value

/** Most of the space is for push registrations, one per device. */
const MAX_SETTINGS_LENGTH = 500_000

const settingsParsers: Readonly<Record<string, FieldParser>> = {
  ...Object.fromEntries(
    Object.entries(defaultSettings).map(([name, value]) => [
      name,
      typeof value === 'boolean' ? flag : text(100),
    ]),
  ),
  workingDays: list(7, text(10)),
  workTimeStart: clockTimeParser,
  workTimeEnd: clockTimeParser,
  breakTimeStart: clockTimeParser,
  breakTimeEnd: clockTimeParser,
  pwaSettings: parseObjectField,
}

function parseSettingsChange(context: RequestContext) {
  const change = parseFields(context, requireBodyFields(context), settingsParsers)
  const settings = {...getSettings(context.db, context.userId), ...change}
  if (JSON.stringify(settings).length > MAX_SETTINGS_LENGTH)
    throw localizedError(context, 413, 'tooLarge')
  return change
}

export const profile: ServiceModule = {
  schema: `
    CREATE TABLE IF NOT EXISTS user_settings (
      userId TEXT PRIMARY KEY REFERENCES users (id) ON DELETE CASCADE, settings TEXT NOT NULL
    );
  `,
  routes: [
    {
      method: 'GET',
      path: '/users/me',
      handle: context => getProfile(context.db, context.userId, getFingerprint(context.request)),
    },
    {method: 'PATCH', path: '/users/me', handle: changeProfile},
    {method: 'POST', path: '/users/me/avatar', handle: changeAvatar},
    {method: 'GET', path: '/user-settings', handle: ({db, userId}) => getSettings(db, userId)},
    {
      method: 'PATCH',
      path: '/user-settings',
      handle: context => saveSettings(context, context.userId, parseSettingsChange(context)),
    },
  ],
}
