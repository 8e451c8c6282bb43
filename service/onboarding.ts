/** The tutorial's steps and the choices of the first entry. The latter belong to a device, but for the training. */
import type {DatabaseSync} from 'node:sqlite'
import {failure} from './failure'
import {fingerprintOf} from './surroundings'
import type {Family} from './types'
import {bodyOf} from './wire'

const TUTORIAL = [
  'smart_capture',
  'manual_task',
  'calendar_event',
  'note',
  'ai_project',
  'ai_day_plan',
]

const choices: Record<string, readonly string[]> = {
  notifications: ['enabled', 'skipped', 'denied', 'unavailable'],
  biometrics: ['enabled', 'skipped', 'unavailable'],
  pin: ['enabled', 'skipped'],
  training: ['show', 'self_guided'],
}

/** What no particular device has chosen holds for all of them; the training always does. */
const deviceOf = (step: string, fingerprint: string) => (step === 'training' ? '' : fingerprint)

export function tutorialOf(db: DatabaseSync, userId: string) {
  const done = new Map(
    db
      .prepare('SELECT step, completedAt FROM onboarding_steps WHERE userId = ?')
      .all(userId)
      .map(row => [row.step as string, row.completedAt as string]),
  )
  return {
    steps: TUTORIAL.map((key, order) => ({key, order, completedAt: done.get(key) ?? null})),
  }
}

export function firstEntryOf(db: DatabaseSync, userId: string, fingerprint: string) {
  const rows = db
    .prepare(
      'SELECT step, status FROM first_entry_choices WHERE userId = ? AND device IN (?, ?) ORDER BY device DESC',
    )
    .all(userId, '', fingerprint)
  const statusOf = (step: string) =>
    (rows.find(row => row.step === step)?.status as string | undefined) ?? 'pending'
  return {
    version: 1,
    training: statusOf('training'),
    device: {
      notifications: statusOf('notifications'),
      biometrics: statusOf('biometrics'),
      pin: statusOf('pin'),
    },
  }
}

export const onboarding: Family = {
  schema: `
    CREATE TABLE IF NOT EXISTS onboarding_steps (
      userId TEXT NOT NULL REFERENCES users (id) ON DELETE CASCADE,
      step TEXT NOT NULL, completedAt TEXT NOT NULL,
      PRIMARY KEY (userId, step)
    ) WITHOUT ROWID;
    CREATE TABLE IF NOT EXISTS first_entry_choices (
      userId TEXT NOT NULL REFERENCES users (id) ON DELETE CASCADE,
      device TEXT NOT NULL, step TEXT NOT NULL, status TEXT NOT NULL,
      PRIMARY KEY (userId, device, step)
    ) WITHOUT ROWID;
  `,
  routes: [
    {
      method: 'GET',
      path: '/onboarding',
      handle: ({db, userId}) => tutorialOf(db, userId),
    },
    {
      method: 'PATCH',
      path: '/onboarding/steps/:key',
      handle({db, now, userId, params}) {
        if (!TUTORIAL.includes(params.key!)) throw failure(404, 'The tutorial has no such step')
        db.prepare(
          'INSERT OR IGNORE INTO onboarding_steps (userId, step, completedAt) VALUES (?, ?, ?)',
        ).run(userId, params.key!, new Date(now()).toISOString())
        return tutorialOf(db, userId)
      },
    },
    {
      method: 'POST',
      path: '/onboarding/restart',
      handle({db, userId}) {
        db.prepare('DELETE FROM onboarding_steps WHERE userId = ?').run(userId)
        return tutorialOf(db, userId)
      },
    },
    {
      method: 'PATCH',
      path: '/onboarding/first-entry',
      handle({db, userId, request}) {
        const {step, status} = bodyOf(request.body)
        if (
          typeof step !== 'string' ||
          typeof status !== 'string' ||
          !Object.hasOwn(choices, step) ||
          !choices[step]!.includes(status)
        ) {
          throw failure(400, 'This step has no such choice')
        }
        const fingerprint = fingerprintOf(request)
        db.prepare(
          'INSERT OR REPLACE INTO first_entry_choices (userId, device, step, status) VALUES (?, ?, ?, ?)',
        ).run(userId, deviceOf(step, fingerprint), step, status)
        return firstEntryOf(db, userId, fingerprint)
      },
    },
  ],
}
