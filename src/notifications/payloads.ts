import {isTaskHelpRunStatusValue} from '@/agents/taskHelp/taskHelpStatus'
import {isRecord} from '@/auth/api/errors'
import {isUnder} from '@/auth/postAuthRedirect'
import {type Fields, objectOrEmpty, findFirstText} from '@/data/replyFields'
import {PAYLOAD_KINDS, TASK_HELP_NOTIFICATION_KIND} from './kinds'

/**
 * Parses the payloads of notifications about agents' task runs and about task help. Several
 * services write them, so the same field can have different names and positions.
 */

export interface TaskHelpNotificationData extends Fields {
  taskId: string
  runId: string
  status?: string
  revision?: number
  inputRequestId?: string
}

type TaskRunNotificationStatus = 'NEEDS_INPUT' | 'COMPLETED' | 'FAILED'

export interface TaskRunNotificationData extends Fields {
  taskId: string
  runId: string
  status: TaskRunNotificationStatus
  /** ID of the note that the run has written. */
  noteId?: string
  url?: string
}

/**
 * Returns the payload, which is in the `data` of a notification. The data of a push is already the
 * payload.
 */
function getPayload(value: unknown): Fields | undefined {
  if (!isRecord(value)) return undefined
  return isRecord(value.data) ? value.data : value
}

/**
 * Encodes a value for a query. `encodeURIComponent` throws on half a surrogate pair, so replace it.
 */
export const encodeQueryValue = (text: string) =>
  encodeURIComponent(text.replace(/[\uD800-\uDFFF]/gu, '\uFFFD'))

// Links

/** Internal links resolve to this origin. Every other origin is external. */
const INTERNAL_ORIGIN = 'https://in-app.invalid'

function parseInternalLink(link: string | null | undefined): URL | undefined {
  const text = link?.trim()
  if (!text || text.startsWith('//')) return undefined
  try {
    const url = new URL(text, INTERNAL_ORIGIN)
    return url.origin === INTERNAL_ORIGIN ? url : undefined
  } catch {
    return undefined
  }
}

/** Returns a payload's link as a route if it leads to the tasks or notes of this app. */
export function getSafeInternalNotificationRoute(link?: string | null): string | undefined {
  const url = parseInternalLink(link)
  if (!url || !(isUnder(url.pathname, '/tasks') || isUnder(url.pathname, '/notes'))) {
    return undefined
  }
  return url.pathname + url.search + url.hash
}

function parseHelpLink(link: unknown) {
  const path = parseInternalLink(findFirstText(link))?.pathname
  const segments = path?.match(/^\/tasks\/([^/]+)\/help\/([^/]+)$/)
  if (!segments) return undefined
  try {
    return {taskId: decodeURIComponent(segments[1]!), runId: decodeURIComponent(segments[2]!)}
  } catch {
    return undefined
  }
}

// Task help

export function getTaskHelpNotificationData(value: unknown): TaskHelpNotificationData | undefined {
  const payload = getPayload(value)
  if (!payload) return undefined
  const link =
    parseHelpLink(payload.url) ?? parseHelpLink(payload.deepLink) ?? parseHelpLink(payload.route)
  const kind = findFirstText(payload.kind, payload.type)
  if (kind?.toUpperCase() !== TASK_HELP_NOTIFICATION_KIND && !link) return undefined

  const taskId = findFirstText(payload.taskId) ?? link?.taskId
  const runId = findFirstText(payload.runId) ?? link?.runId
  if (!taskId || !runId) return undefined
  const {status, revision} = payload
  return {
    ...payload,
    taskId,
    runId,
    status: isTaskHelpRunStatusValue(status) ? status.trim().toLowerCase() : undefined,
    revision: typeof revision === 'number' && Number.isFinite(revision) ? revision : undefined,
    inputRequestId: findFirstText(payload.inputRequestId) ?? undefined,
  }
}

export const isTaskHelpPushPayload = (value: unknown) =>
  getTaskHelpNotificationData(value) !== undefined

export function getTaskHelpNotificationRoute(value: unknown): string | undefined {
  const help = getTaskHelpNotificationData(value)
  return (
    help &&
    `/tasks?openHelpTaskId=${encodeQueryValue(help.taskId)}&openHelpRunId=${encodeQueryValue(help.runId)}`
  )
}

/** Returns a key that is equal for duplicate notifications. */
export function getTaskHelpNotificationSemanticKey(value: unknown): string | undefined {
  const help = getTaskHelpNotificationData(value)
  return help && [help.runId, help.status ?? '', help.inputRequestId ?? ''].join('|')
}

// Task runs of agents

const isTaskRunStatus = (status: string | null | undefined): status is TaskRunNotificationStatus =>
  status === 'NEEDS_INPUT' || status === 'COMPLETED' || status === 'FAILED'

export function getTaskRunNotificationData(value: unknown): TaskRunNotificationData | undefined {
  const payload = getPayload(value)
  if (!payload || isTaskHelpPushPayload(payload)) return undefined
  const run = objectOrEmpty([payload.run, payload.taskRun].find(isRecord))
  const result = objectOrEmpty(payload.result)

  const taskId = findFirstText(payload.taskId, run.taskId)
  const runId = findFirstText(payload.runId, run.id)
  const status = findFirstText(payload.status, run.status)?.toUpperCase()
  if (!taskId || !runId || !isTaskRunStatus(status)) return undefined
  return {
    ...payload,
    taskId,
    runId,
    status,
    noteId:
      findFirstText(
        payload.noteId,
        payload.resultEntityId,
        run.noteId,
        run.resultEntityId,
        result.noteId,
      ) ?? undefined,
    url:
      findFirstText(payload.url, payload.resultUrl, run.url, run.resultUrl, result.url) ??
      undefined,
  }
}

export const isTaskRunPushPayload = (value: unknown) =>
  getTaskRunNotificationData(value) !== undefined

/** Returns the route to the result of a completed run, or else to the run itself. */
export function getTaskRunNotificationRoute(value: unknown): string | undefined {
  const run = getTaskRunNotificationData(value)
  if (!run) return undefined
  if (run.status !== 'COMPLETED') {
    return `/tasks?openTaskRunId=${encodeQueryValue(run.runId)}&taskId=${encodeQueryValue(run.taskId)}`
  }
  return run.noteId
    ? `/notes?openNoteId=${encodeQueryValue(run.noteId)}`
    : getSafeInternalNotificationRoute(run.url)
}

/** Returns a key that is equal for duplicate notifications. */
export function getTaskRunNotificationSemanticKey(value: unknown): string | undefined {
  const run = getTaskRunNotificationData(value)
  return run && [run.runId, run.status, run.noteId ?? '', run.url ?? ''].join('|')
}

/** The service may send two notifications for the same status within this time. */
const DUPLICATE_WINDOW_MS = 15_000

const getTimestamp = (value: unknown) =>
  isRecord(value) && typeof value.timestamp === 'string' ? Date.parse(value.timestamp) : Number.NaN

export function areTaskRunNotificationsSemanticDuplicates(first: unknown, second: unknown) {
  const key = getTaskRunNotificationSemanticKey(first)
  return (
    key !== undefined &&
    key === getTaskRunNotificationSemanticKey(second) &&
    // Invalid timestamps are NaN, so the comparison is false.
    Math.abs(getTimestamp(first) - getTimestamp(second)) <= DUPLICATE_WINDOW_MS
  )
}

// AI project manager

export const isPmProjectUpdateNotificationData = (data?: Fields | null): boolean =>
  data?.kind === PAYLOAD_KINDS.projectUpdate && findFirstText(data.workspaceId) !== null
