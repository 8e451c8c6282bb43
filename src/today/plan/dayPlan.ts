/** Parses and formats day plans: the service's drafts and the applied plan. */
import {getApiErrorCode, isRecord} from '@/auth/api/errors'
import {objectOrEmpty, plainText, readEach, textOrNull} from '@/data/replyFields'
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
  /** The stored task, or the copy in the response if this device lacks it. */
  task?: Partial<Task>
}

const TASK_GROUPS = ['primaryTasks', 'secondaryTasks', 'unclearTasks'] as const

/** A plan's tasks: do first, do next, and to sort out. */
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

/** A proposed plan that hasn't been applied. */
export interface DayPlanDraft {
  createdAt: string
  /** The local date that the plan is for. */
  date: string
  timezone: string
  /** Identifies the tasks and events from which the service made the plan. */
  sourceHash?: string
  movedTasks?: unknown[]
  plans: DayPlanVariant[]
}

/** The plan's status as shown on the Today screen. */
export interface DayPlanSummary {
  status: 'draft' | 'outdated' | 'applied'
  taskCount: number
}

export const getUserTimezone = getDeviceTimeZone

const isText = (value: unknown): value is string => typeof value === 'string'
const numberOr = (value: unknown, fallback: number) =>
  typeof value === 'number' ? value : fallback
const listOf = (value: unknown): unknown[] => (Array.isArray(value) ? value : [])

function getReasonText(value: unknown): string {
  if (isText(value)) return value
  return isRecord(value) && isText(value.text) ? value.text : ''
}

const reasonsOf = (value: unknown): DayPlanReason[] =>
  listOf(value)
    .map(reason => ({text: getReasonText(reason)}))
    .filter(({text}) => text !== '')

/** Returns a parser for a plan's task lists, whose entries are IDs, tasks or both. */
function createEntryReader(tasks: readonly Task[]) {
  const tasksById = new Map(tasks.map(task => [String(task.id), task]))

  function readEntry(entry: unknown): DayPlanTaskEntry | null {
    if (isText(entry)) {
      const task = tasksById.get(entry)
      return {id: entry, title: task?.title || todayCopy.defaults.task, ...(task && {task})}
    }
    if (!isRecord(entry)) return null
    const responseTask = isRecord(entry.task) ? (entry.task as Partial<Task>) : undefined
    const id = plainText(responseTask?.id ?? entry.taskId ?? entry.id)
    const task = id === '' ? undefined : (tasksById.get(id) ?? responseTask)
    const title =
      [task?.title, entry.title, responseTask?.title].find(isText) ?? todayCopy.defaults.task
    return {
      id: id || title,
      title,
      ...(isText(entry.reason) && {reason: entry.reason}),
      ...(task && {task}),
    }
  }

  return (entries: unknown) => readEach(entries, readEntry)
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

/** Parses a draft from the service's response or from device storage. */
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
    const metrics = objectOrEmpty(payload.metrics)
    const reasons = isRecord(payload.reasons) ? payload.reasons : {visible: payload.reasons}
    return {
      strategy: textOrNull(payload.strategy) ?? 'realistic',
      headline: textOrNull(payload.headline) ?? todayCopy.defaults.planHeadline,
      metrics: {
        tasksCount: numberOr(
          metrics.tasksCount,
          primaryTasks.length + secondaryTasks.length + unclearTasks.length,
        ),
        estimatedMinutes: numberOr(metrics.estimatedMinutes, 0),
        includedMeetingsCount: numberOr(metrics.includedMeetingsCount, 0),
        overloadLabel: textOrNull(metrics.overloadLabel) ?? 'balanced',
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
    createdAt: textOrNull(createdAt) ?? now.toISOString(),
    date: textOrNull(date) ?? toLocalDateInput(now),
    timezone: textOrNull(timezone) ?? getUserTimezone(),
    ...(isText(sourceHash) && {sourceHash}),
    ...(Array.isArray(movedTasks) && {movedTasks}),
    plans: variantPayloads(envelope).filter(isRecord).map(toVariant),
  }
}

export function getMovedTaskTitle(moved: unknown): string {
  if (!isRecord(moved)) return todayCopy.defaults.task
  const task = objectOrEmpty(moved.task)
  return [task.title, moved.title].find(isText) ?? todayCopy.defaults.task
}

/** Returns whether the draft was made for another day. */
export function isPlanDraftOutdated(draft: DayPlanDraft, now = new Date()): boolean {
  if (draft.date) return draft.date !== toLocalDateInput(now)
  return safeDate(draft.createdAt) !== null && !isSameLocalDay(draft.createdAt, now)
}

export const countPlanTasks = (groups: DayPlanTaskGroups): number =>
  TASK_GROUPS.reduce((count, group) => count + groups[group].length, 0)

// Applied plan

/** Returns the object that contains the plan's fields. */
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

/** Returns null if no plan is applied. */
export function getAppliedPlan(todayPlan: unknown, tasks: readonly Task[]): AppliedPlan | null {
  const plan = getTodayPlanSource(todayPlan)
  if (!plan || !(isText(plan.strategy) || isPlanVariantPayload(plan))) return null
  const readEntries = createEntryReader(tasks)
  const grouped = objectOrEmpty(plan.tasks)
  const entriesOf = (group: (typeof TASK_GROUPS)[number]) =>
    readEntries(group in grouped ? grouped[group] : plan[group])
  return {
    headline: textOrNull(plan.headline) ?? todayCopy.defaults.planHeadline,
    strategy: textOrNull(plan.strategy) ?? 'realistic',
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

/** Returns the ID needed to delete the plan, or "" if the service sent none. */
export const getAppliedPlanId = (todayPlan: unknown): string =>
  [todayPlan, getTodayPlanSource(todayPlan)]
    .map(value => (isRecord(value) ? plainText(value.id) : ''))
    .find(Boolean) ?? ''

// Texts

export function getDayPlanErrorMessage(
  error: unknown,
  fallback = todayCopy.errors.planFailed,
): string {
  const {errors} = todayCopy
  const code = getApiErrorCode(error)
  if (code === 'NO_INPUT') return errors.noInput
  if (code === 'AI_GENERATION_FAILED') return errors.aiUnavailable
  if (error instanceof Error && error.name === 'AbortError') return errors.aiTimeout
  return requestFailureText(error, fallback)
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
