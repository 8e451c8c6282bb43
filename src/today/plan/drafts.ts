/** Stores the day plan's draft on the device, per user and day. */
import type {Task} from '@/data/types'
import {addDays, toLocalDateInput} from '@/i18n/dates'
import {keyValueStore} from '@/platform/keyValue'
import type {KeyValueStore} from '@/platform/types'
import {
  countPlanTasks,
  type DayPlanDraft,
  type DayPlanSummary,
  isPlanDraftOutdated,
  normalizeDayPlansResponse,
} from './dayPlan'

const KEY_START = 'ai-plan-draft-'
/** How many past days' drafts are deleted. They contain whole tasks and are never read again. */
const DAYS_SWEPT = 14

type UserId = string | null | undefined

export function getTodayPlanDraftKey(userId: UserId, day = new Date()): string | null {
  const id = userId?.trim()
  return id ? `${KEY_START}${encodeURIComponent(id)}-${toLocalDateInput(day)}` : null
}

/** Earlier app versions stored drafts without a user ID. */
const getLegacyTodayPlanDraftKey = (day = new Date()): string => KEY_START + toLocalDateInput(day)

/** Returns the stored JSON, or null. */
export async function readTodayPlanDraft(
  userId: UserId,
  now = new Date(),
  storage: KeyValueStore = keyValueStore,
): Promise<string | null> {
  await storage.removeItem(getLegacyTodayPlanDraftKey(now))
  const key = getTodayPlanDraftKey(userId, now)
  return key ? storage.getItem(key) : null
}

/** Returns null if the JSON is invalid. */
export function parseTodayPlanDraft(
  text: string | null,
  tasks: readonly Task[],
): DayPlanDraft | null {
  if (!text) return null
  try {
    return normalizeDayPlansResponse(JSON.parse(text), tasks)
  } catch {
    return null
  }
}

export async function writeTodayPlanDraft(
  userId: UserId,
  draft: DayPlanDraft,
  now = new Date(),
  storage: KeyValueStore = keyValueStore,
): Promise<void> {
  const key = getTodayPlanDraftKey(userId, now)
  if (!key) return
  await storage.setItem(key, JSON.stringify(draft))
  await sweepTodayPlanDrafts(userId, addDays(now, -1), storage)
}

/** Deletes the drafts of `lastDay` and the days before it. */
export async function sweepTodayPlanDrafts(
  userId: UserId,
  lastDay = new Date(),
  storage: KeyValueStore = keyValueStore,
): Promise<void> {
  for (let age = 0; age < DAYS_SWEPT; age += 1) {
    const key = getTodayPlanDraftKey(userId, addDays(lastDay, -age))
    if (key) await storage.removeItem(key)
  }
}

export async function clearTodayPlanDraft(
  userId: UserId,
  now = new Date(),
  storage: KeyValueStore = keyValueStore,
): Promise<void> {
  const key = getTodayPlanDraftKey(userId, now)
  await Promise.all([
    storage.removeItem(getLegacyTodayPlanDraftKey(now)),
    key === null ? undefined : storage.removeItem(key),
  ])
}

/** Returns the draft's status for the Today screen, or null without a draft. */
export async function getDraftPlanSummary(
  userId: UserId,
  now = new Date(),
  storage: KeyValueStore = keyValueStore,
): Promise<DayPlanSummary | null> {
  const text = await readTodayPlanDraft(userId, now, storage)
  if (!text) return null
  const draft = parseTodayPlanDraft(text, [])
  if (!draft) {
    await storage.removeItem(getTodayPlanDraftKey(userId, now)!)
    return null
  }
  const [variant] = draft.plans
  return {
    status: isPlanDraftOutdated(draft, now) ? 'outdated' : 'draft',
    taskCount: variant ? countPlanTasks(variant) : 0,
  }
}
