import {isTaskHelpRunStatusValue} from '@/agents/taskHelp/taskHelpStatus'
import {isRecord} from '@/auth/api/errors'
import {isUnder} from '@/auth/postAuthRedirect'
import {type Fields, objectOrEmpty, firstText} from '@/data/replyFields'
import {PAYLOAD_KINDS, TASK_HELP_NOTIFICATION_KIND} from './kinds'

/**
 * What the notifications about agents' task runs and about task help carry. Their payload is an open
 * object, and several services write it, so one fact can stand in different places.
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
  /** The note that the run wrote. */
  noteId?: string
  url?: string
}

/** A notification carries its payload in `data`; what a push brings is the payload itself. */
function payloadOf(value: unknown): Fields | undefined {
  if (!isRecord(value)) return undefined
  return isRecord(value.data) ? value.data : value
}

/** For a query. Half a surrogate pair would make the encoding throw. */
export const encodeQueryValue = (text: string) =>
  encodeURIComponent(text.replace(/[\uD800-\uDFFF]/gu, '\uFFFD'))

// Links

/** Links of our own resolve below this address; every other address is somebody else's. */
const OWN_ORIGIN = 'https://in-app.invalid'

function parseInternalLink(link: string | null | undefined): URL | undefined {
  const text = link?.trim()
  if (!text || text.startsWith('//')) return undefined
  try {
    const url = new URL(text, OWN_ORIGIN)
    return url.origin === OWN_ORIGIN ? url : undefined
  } catch {
    return undefined
  }
}

/** A payload's link as a route, when it leads to the tasks or the notes of this app. */
export function getSafeInternalNotificationRoute(link?: string | null): string | undefined {
  const url = parseInternalLink(link)
  if (!url || !(isUnder(url.pathname, '/tasks') || isUnder(url.pathname, '/notes'))) {
    return undefined
  }
  return url.pathname + url.search + url.hash
}

function parseHelpLink(link: unknown) {
  const path = parseInternalLink(firstText(link))?.pathname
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
  const payload = payloadOf(value)
  if (!payload) return undefined
  const link =
    parseHelpLink(payload.url) ?? parseHelpLink(payload.deepLink) ?? parseHelpLink(payload.route)
  const kind = firstText(payload.kind, payload.type)
  if (kind?.toUpperCase() !== TASK_HELP_NOTIFICATION_KIND && !link) return undefined

  const taskId = firstText(payload.taskId) ?? link?.taskId
  const runId = firstText(payload.runId) ?? link?.runId
  if (!taskId || !runId) return undefined
  const {status, revision} = payload
  return {
    ...payload,
    taskId,
    runId,
    status: isTaskHelpRunStatusValue(status) ? status.trim().toLowerCase() : undefined,
    revision: typeof revision === 'number' && Number.isFinite(revision) ? revision : undefined,
    inputRequestId: firstText(payload.inputRequestId) ?? undefined,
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

/** Equal for two notifications that tell the same news. */
export function getTaskHelpNotificationSemanticKey(value: unknown): string | undefined {
  const help = getTaskHelpNotificationData(value)
  return help && [help.runId, help.status ?? '', help.inputRequestId ?? ''].join('|')
}

// Task runs of agents

const isTaskRunStatus = (status: string | null | undefined): status is TaskRunNotificationStatus =>
  status === 'NEEDS_INPUT' || status === 'COMPLETED' || status === 'FAILED'

export function getTaskRunNotificationData(value: unknown): TaskRunNotificationData | undefined {
  const payload = payloadOf(value)
  if (!payload || isTaskHelpPushPayload(payload)) return undefined
  const run = objectOrEmpty([payload.run, payload.taskRun].find(isRecord))
  const result = objectOrEmpty(payload.result)

  const taskId = firstText(payload.taskId, run.taskId)
  const runId = firstText(payload.runId, run.id)
  const status = firstText(payload.status, run.status)?.toUpperCase()
  if (!taskId || !runId || !isTaskRunStatus(status)) return undefined
  return {
    ...payload,
    taskId,
    runId,
    status,
    noteId:
      firstText(
        payload.noteId,
        payload.resultEntityId,
        run.noteId,
        run.resultEntityId,
        result.noteId,
      ) ?? undefined,
    url: firstText(payload.url, payload.resultUrl, run.url, run.resultUrl, result.url) ?? undefined,
  }
}

export const isTaskRunPushPayload = (value: unknown) =>
  getTaskRunNotificationData(value) !== undefined

/** A finished run leads to what it made, any other to the run itself. */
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

/** Equal for two notifications that tell the same news. */
export function getTaskRunNotificationSemanticKey(value: unknown): string | undefined {
  const run = getTaskRunNotificationData(value)
  return run && [run.runId, run.status, run.noteId ?? '', run.url ?? ''].join('|')
}

/** The service may tell the same news twice within moments, as two notifications. */
const DUPLICATE_WINDOW_MS = 15_000

const instantOf = (value: unknown) =>
  isRecord(value) && typeof value.timestamp === 'string' ? Date.parse(value.timestamp) : Number.NaN

export function areTaskRunNotificationsSemanticDuplicates(first: unknown, second: unknown) {
  const key = getTaskRunNotificationSemanticKey(first)
  return (
    key !== undefined &&
    key === getTaskRunNotificationSemanticKey(second) &&
    // An instant that can't be read compares as false.
    Math.abs(instantOf(first) - instantOf(second)) <= DUPLICATE_WINDOW_MS
  )
}

// The project manager

export const isPmProjectUpdateNotificationData = (data?: Fields | null): boolean =>
  data?.kind === PAYLOAD_KINDS.projectUpdate && firstText(data.workspaceId) !== null
