/** Tutorial steps and first-entry choices. Choices are stored per device, except for the training. */
import type {DatabaseSync} from 'node:sqlite'
import {logActivity} from './activity'
import {serviceError} from './serviceError'
import {getFingerprint} from './callerInfo'
import {toIsoString} from './records/time'
import type {ServiceModule, ServiceLocale} from './types'
import {objectOrEmpty} from './payload'

/** The tutorial's steps in order, with their names for the activity log. */
const tutorial: Record<string, Record<ServiceLocale, string>> = {
  smart_capture: {
    ru: 'Создать что-нибудь голосом',
    en: 'Create something by voice',
    es: 'Crea algo por voz',
  },
  manual_task: {
    ru: 'Создать задачу вручную',
    en: 'Create a task manually',
    es: 'Crea una tarea a mano',
  },
  calendar_event: {
    ru: 'Добавить событие в календарь',
    en: 'Add an event to the calendar',
    es: 'Añade un evento al calendario',
  },
  note: {ru: 'Создать заметку', en: 'Create a note', es: 'Crea una nota'},
  ai_project: {
    ru: 'Создать первый проект с ИИ',
    en: 'Create your first project with AI',
    es: 'Crea tu primer proyecto con la IA',
  },
  ai_day_plan: {
    ru: 'Собрать план дня с ИИ',
    en: 'Build a day plan with AI',
    es: 'Prepara tu día con la IA',
  },
}
const TUTORIAL = Object.keys(tutorial)

const choices: Record<string, readonly string[]> = {
  notifications: ['enabled', 'skipped', 'denied', 'unavailable'],
  biometrics: ['enabled', 'skipped', 'unavailable'],
  pin: ['enabled', 'skipped'],
  training: ['show', 'self_guided'],
}

/** Choices stored without a device hold for all devices. The training choice always is. */
const deviceOf = (step: string, fingerprint: string) => (step === 'training' ? '' : fingerprint)

export function getTutorial(db: DatabaseSync, userId: string) {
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

export function getFirstEntryOnboarding(db: DatabaseSync, userId: string, fingerprint: string) {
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

export const onboarding: ServiceModule = {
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
      handle: ({db, userId}) => getTutorial(db, userId),
    },
    {
      method: 'PATCH',
      path: '/onboarding/steps/:key',
      handle(context) {
        const {db, now, userId, params, locale} = context
        const step = params.key!
        if (!TUTORIAL.includes(step)) throw serviceError(404, 'The tutorial has no such step')
        const {changes} = db
          .prepare(
            'INSERT OR IGNORE INTO onboarding_steps (userId, step, completedAt) VALUES (?, ?, ?)',
          )
          .run(userId, step, toIsoString(now()))
        if (changes > 0) {
          logActivity(context, {
            ownerId: userId,
            workspaceId: null,
            entityType: 'onboardingStep',
            entityId: step,
            eventType: 'onboardingStep.completed',
            payload: {title: tutorial[step]![locale]},
          })
        }
        return getTutorial(db, userId)
      },
    },
    {
      method: 'POST',
      path: '/onboarding/restart',
      handle({db, userId}) {
        db.prepare('DELETE FROM onboarding_steps WHERE userId = ?').run(userId)
        return getTutorial(db, userId)
      },
    },
    {
      method: 'PATCH',
      path: '/onboarding/first-entry',
      handle({db, userId, request}) {
        const {step, status} = objectOrEmpty(request.body)
        if (
          typeof step !== 'string' ||
          typeof status !== 'string' ||
          !Object.hasOwn(choices, step) ||
          !choices[step]!.includes(status)
        ) {
          throw serviceError(400, 'This step has no such choice')
        }
        const fingerprint = getFingerprint(request)
        db.prepare(
          'INSERT OR REPLACE INTO first_entry_choices (userId, device, step, status) VALUES (?, ?, ?, ?)',
        ).run(userId, deviceOf(step, fingerprint), step, status)
        return getFirstEntryOnboarding(db, userId, fingerprint)
      },
    },
  ],
}
