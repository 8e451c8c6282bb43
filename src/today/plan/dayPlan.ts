/** The day plan: what the service proposes, and what of it the app shows, keeps and applies. */
import {getApiErrorCode, isRecord} from '@/auth/api/errors'
import {plainText} from '@/data/replyFields'
import type {Task} from '@/data/types'
import {isSameLocalDay, safeDate, toLocalDateInput} from '@/i18n/dates'
import {formatDuration} from '@/i18n/durations'
import {getDeviceTimeZone} from '@/i18n/locale'
import {todayCopy} from '../copy'
import {requestFailureText} from '../aiSheet/requestFailureText'

export interface DayPlanTaskEntry {
  id: string
  title: string
  reason?: string
  /** The device's own record, or what the service sent along. */
  task?: Partial<Task>
}

const TASK_GROUPS = ['primaryTasks', 'secondaryTasks', 'unclearTasks'] as const

/** What to do first, what next, and what has to be sorted out. */
export type DayPlanTaskGroups = Record<(typeof TASK_GROUPS)[number], DayPlanTaskEntry[]>

interface DayPlanReason {
  text: string
}

export interface DayPlanVariant extends DayPlanTaskGroups {
  /** "realistic", "deep_focus" or "ambitious". */
  strategy: string
  headline: string
  metrics: {
    tasksCount: number
    estimatedMinutes: number
    includedMeetingsCount: number
    /** "without_overload", "balanced" or "tight". */
    overloadLabel: string
  }
  reasons: {visible: DayPlanReason[]; extra: DayPlanReason[]}
  workspaceFocusId: string | null
  confidence: number
}

/** What the service proposed and nobody has applied yet. */
export interface DayPlanDraft {
  createdAt: string
  /** The local day that it is for. */
  date: string
  timezone: string
  /** Tells the service from which state of the tasks and events it was made. */
  sourceHash?: string
  movedTasks?: unknown[]
  plans: DayPlanVariant[]
}

/** What the Today screen says of the plan. */
export interface DayPlanSummary {
  status: 'draft' | 'outdated' | 'applied'
  taskCount: number
}

export const getUserTimezone = getDeviceTimeZone

const isText = (value: unknown): value is string => typeof value === 'string'
const textOr = (value: unknown, otherwise: string) => (isText(value) ? value : otherwise)
const numberOr = (value: unknown, otherwise: number) =>
  typeof value === 'number' ? value : otherwise
const listOf = (value: unknown): unknown[] => (Array.isArray(value) ? value : [])

function getReasonText(value: unknown): string {
  if (isText(value)) return value
  return isRecord(value) && isText(value.text) ? value.text : ''
}

const reasonsOf = (value: unknown): DayPlanReason[] =>
  listOf(value)
    .map(reason => ({text: getReasonText(reason)}))
    .filter(({text}) => text !== '')

/** Reads a plan's lists of tasks, which hold ids, tasks or both. */
function createEntryReader(tasks: readonly Task[]) {
  const tasksById = new Map(tasks.map(task => [String(task.id), task]))

  function readEntry(entry: unknown): DayPlanTaskEntry | null {
    if (isText(entry)) {
      const task = tasksById.get(entry)
      return {id: entry, title: task?.title || todayCopy.defaults.task, ...(task && {task})}
    }
    if (!isRecord(entry)) return null
    const sent = isRecord(entry.task) ? (entry.task as Partial<Task>) : undefined
    const id = plainText(sent?.id ?? entry.taskId ?? entry.id)
    const task = id === '' ? undefined : (tasksById.get(id) ?? sent)
    const title = [task?.title, entry.title, sent?.title].find(isText) ?? todayCopy.defaults.task
    return {
      id: id || title,
      title,
      ...(isText(entry.reason) && {reason: entry.reason}),
      ...(task && {task}),
    }
  }

  return (entries: unknown) => listOf(entries).flatMap(entry => readEntry(entry) ?? [])
}

const hasTaskList = (value: unknown) =>
  isRecord(value) && TASK_GROUPS.some(group => Array.isArray(value[group]))

const isPlanVariantPayload = (value: Record<string, unknown>): boolean =>
  isText(value.headline) || hasTaskList(value) || hasTaskList(value.tasks)

function envelopeOf(reply: unknown): Record<string, unknown> {
  if (!isRecord(reply)) return {}
  const {data, result, payload} = reply
  const candidates = [
    data,
    ...(isRecord(data) ? [data.result, data.payload] : []),
    result,
    payload,
    reply,
  ].filter(isRecord)
  const holdsPlan = (value: Record<string, unknown>) =>
    Array.isArray(value.plans) ||
    Array.isArray(value.plan) ||
    isRecord(value.plan) ||
    isPlanVariantPayload(value)
  return candidates.find(holdsPlan) ?? reply
}

function variantPayloads(envelope: Record<string, unknown>): unknown[] {
  const {plans, plan} = envelope
  if (Array.isArray(plans)) return plans
  if (Array.isArray(plan)) return plan
  if (plan) return [plan]
  return isPlanVariantPayload(envelope) ? [envelope] : []
}

/** The draft in a reply of the service, or in what was kept of one. */
export function normalizeDayPlansResponse(
  reply: unknown,
  tasks: readonly Task[] = [],
  now = new Date(),
): DayPlanDraft {
  const readEntries = createEntryReader(tasks)
  const toVariant = (payload: Record<string, unknown>): DayPlanVariant => {
    const primaryTasks = readEntries(payload.primaryTasks)
    const secondaryTasks = readEntries(payload.secondaryTasks)
    const unclearTasks = readEntries(payload.unclearTasks)
    const metrics = isRecord(payload.metrics) ? payload.metrics : {}
    const reasons = isRecord(payload.reasons) ? payload.reasons : {visible: payload.reasons}
    return {
      strategy: textOr(payload.strategy, 'realistic'),
      headline: textOr(payload.headline, todayCopy.defaults.planHeadline),
      metrics: {
        tasksCount: numberOr(
          metrics.tasksCount,
          primaryTasks.length + secondaryTasks.length + unclearTasks.length,
        ),
        estimatedMinutes: numberOr(metrics.estimatedMinutes, 0),
        includedMeetingsCount: numberOr(metrics.includedMeetingsCount, 0),
        overloadLabel: textOr(metrics.overloadLabel, 'balanced'),
      },
      reasons: {visible: reasonsOf(reasons.visible), extra: reasonsOf(reasons.extra)},
      primaryTasks,
      secondaryTasks,
      unclearTasks,
      workspaceFocusId: isText(payload.workspaceFocusId) ? payload.workspaceFocusId : null,
      confidence: numberOr(payload.confidence, 0),
    }
  }

  const envelope = envelopeOf(reply)
  const {createdAt, date, timezone, sourceHash, movedTasks} = envelope
  return {
    createdAt: textOr(createdAt, now.toISOString()),
    date: textOr(date, toLocalDateInput(now)),
    timezone: textOr(timezone, getUserTimezone()),
    ...(isText(sourceHash) && {sourceHash}),
    ...(Array.isArray(movedTasks) && {movedTasks}),
    plans: variantPayloads(envelope).filter(isRecord).map(toVariant),
  }
}

export function getMovedTaskTitle(moved: unknown): string {
  if (!isRecord(moved)) return todayCopy.defaults.task
  const task = isRecord(moved.task) ? moved.task : {}
  return [task.title, moved.title].find(isText) ?? todayCopy.defaults.task
}

/** A draft is made for one local day. */
export function isPlanDraftOutdated(draft: DayPlanDraft, now = new Date()): boolean {
  if (draft.date) return draft.date !== toLocalDateInput(now)
  return safeDate(draft.createdAt) !== null && !isSameLocalDay(draft.createdAt, now)
}

export const countPlanTasks = (groups: DayPlanTaskGroups): number =>
  TASK_GROUPS.reduce((count, group) => count + groups[group].length, 0)

// The plan that was applied

/** The plan itself in what the service sent for it. */
function getTodayPlanSource(value: unknown): Record<string, unknown> | null {
  if (!isRecord(value)) return null
  const {plan, todayPlan, data, plans} = value
  return [plan, todayPlan, data, listOf(plans)[0]].find(isRecord) ?? value
}

export interface AppliedPlan extends DayPlanTaskGroups {
  headline: string
  strategy: string
  estimatedMinutes?: number
  reasons: string[]
}

/** Null where nothing has been applied. */
export function getAppliedPlan(todayPlan: unknown, tasks: readonly Task[]): AppliedPlan | null {
  const plan = getTodayPlanSource(todayPlan)
  if (!plan || !(isText(plan.strategy) || isPlanVariantPayload(plan))) return null
  const readEntries = createEntryReader(tasks)
  const grouped = isRecord(plan.tasks) ? plan.tasks : {}
  const entriesOf = (group: (typeof TASK_GROUPS)[number]) =>
    readEntries(group in grouped ? grouped[group] : plan[group])
  return {
    headline: textOr(plan.headline, todayCopy.defaults.planHeadline),
    strategy: textOr(plan.strategy, 'realistic'),
    ...(typeof plan.estimatedMinutes === 'number' && {estimatedMinutes: plan.estimatedMinutes}),
    reasons: reasonsOf(plan.reasons).map(({text}) => text),
    primaryTasks: entriesOf('primaryTasks'),
    secondaryTasks: entriesOf('secondaryTasks'),
    unclearTasks: entriesOf('unclearTasks'),
  }
}

export function getAppliedPlanSummary(todayPlan: unknown): DayPlanSummary | null {
  const plan = getAppliedPlan(todayPlan, [])
  return plan && {status: 'applied', taskCount: countPlanTasks(plan)}
}

/** Under this id the service deletes it; "" where it gave none. */
export const getAppliedPlanId = (todayPlan: unknown): string =>
  [todayPlan, getTodayPlanSource(todayPlan)]
    .map(value => (isRecord(value) ? plainText(value.id) : ''))
    .find(Boolean) ?? ''

// Texts

export function getDayPlanErrorMessage(
  error: unknown,
  otherwise = todayCopy.errors.planFailed,
): string {
  const {errors} = todayCopy
  const code = getApiErrorCode(error)
  if (code === 'NO_INPUT') return errors.noInput
  if (code === 'AI_GENERATION_FAILED') return errors.aiUnavailable
  if (error instanceof Error && error.name === 'AbortError') return errors.aiTimeout
  return requestFailureText(error, otherwise)
}

export function getPlanDurationText(minutes: number | undefined): string {
  if (minutes === undefined || !Number.isFinite(minutes) || minutes <= 0) return ''
  const {approxMinutes, approxHours, approxHoursMinutes} = todayCopy.duration
  return formatDuration(minutes, {
    minutes: approxMinutes,
    hours: approxHours,
    hoursMinutes: approxHoursMinutes,
  })
}

/** "3 tasks • ~2h • 1 meeting included • balanced" */
export function getPlanStats({metrics}: DayPlanVariant): string {
  const {planSheet, overload} = todayCopy
  return [
    planSheet.metricsTasks(metrics.tasksCount),
    getPlanDurationText(metrics.estimatedMinutes),
    planSheet.metricsMeetings(metrics.includedMeetingsCount),
    Object.entries(overload).find(([label]) => label === metrics.overloadLabel)?.[1],
  ]
    .filter(Boolean)
    .join(' • ')
}
