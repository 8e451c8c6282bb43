import type {TaskRun} from '@/data/model/aiTypes'
import {assignmentCopy} from '@/people/assignmentCopy'

/** How an agent's run is shown: its tone with the colours, how far it has got, and one line of text. */

export type RunTone = 'ordinary' | 'attention' | 'completed' | 'failure'

export const TASK_RUN_TONE_COLORS: Readonly<Record<RunTone, string>> = {
  ordinary: '#6F86AA',
  attention: '#D36A32',
  completed: '#45A864',
  failure: '#D05252',
}

export const TASK_RUN_AFFORDANCE_COLOR = '#9CA3AF'
export const TASK_RUN_STAGE_COUNT = 5

/** Where the runs stand that stopped before any work was seen. */
const STOPPED_STAGE = 2

const STAGES: Readonly<Record<string, number>> = {
  QUEUED: 0,
  PREPARING: 1,
  WORKING: 2,
  REVIEWING: 3,
  IMPROVING: 4,
  COMPLETED: 4,
}

const TONES: Readonly<Record<string, RunTone>> = {
  COMPLETED: 'completed',
  NEEDS_INPUT: 'attention',
  NEEDS_REVIEW: 'attention',
  FAILED: 'failure',
  CANCELLED: 'failure',
  CANCEL_REQUESTED: 'failure',
  CANCELLING: 'failure',
}

export const isTaskRunCancelling = (run: Pick<TaskRun, 'status' | 'cancelRequested'>): boolean =>
  run.cancelRequested || ['CANCEL_REQUESTED', 'CANCELLING'].includes(run.status.toUpperCase())

export const getTaskRunTone = (status: string): RunTone => TONES[status.toUpperCase()] ?? 'ordinary'

export interface TaskRunVisualColors {
  tone: RunTone
  /** The label and the current stage's ring. */
  status: string
  current: string
  /** What has been reached. */
  progress: string
  affordance: string
}

export function getTaskRunVisualColors(status: string): TaskRunVisualColors {
  const tone = getTaskRunTone(status)
  const color = TASK_RUN_TONE_COLORS[tone]
  return {
    tone,
    status: color,
    current: color,
    progress: TASK_RUN_TONE_COLORS[tone === 'completed' ? 'completed' : 'ordinary'],
    affordance: TASK_RUN_AFFORDANCE_COLOR,
  }
}

type RunState = Pick<TaskRun, 'status' | 'lastActiveStatus'>

/** The stage on the strip under a task. A run that waits or has stopped stands where it last worked. */
export function getTaskRunStage({status, lastActiveStatus}: RunState): number {
  const lastStage = STAGES[lastActiveStatus?.toUpperCase() ?? '']
  const tone = getTaskRunTone(status)
  if (tone === 'attention' || tone === 'failure') return lastStage ?? STOPPED_STAGE
  return STAGES[status.toUpperCase()] ?? lastStage ?? 0
}

/** The row of the detailed timeline, which has one of its own for a finished run. */
export const getTaskRunDetailStage = (run: RunState): number =>
  run.status.toUpperCase() === 'COMPLETED' ? 5 : getTaskRunStage(run)

const LONGEST_MESSAGE = 120

/** Messages that are meant for the service's developers. */
const TECHNICAL_MESSAGES = [
  /(rabbit|task\.run|ai[- ]?service|gateway|queue id|stack|exception)/i,
  /\b(?:run\s+)?(?:state|status)\s+(?:has\s+)?(?:changed|transitioned|updated|moved)\s+(?:from\s+\w+\s+)?to\s+[A-Z][A-Z0-9_]*\b/i,
]

const isForTheUser = (message: string) =>
  message !== '' &&
  message.length <= LONGEST_MESSAGE &&
  !TECHNICAL_MESSAGES.some(pattern => pattern.test(message))

/** What the agent says it is doing, as long as it works; else the status in words. */
export function getTaskRunLabel({
  status,
  publicMessage,
}: Pick<TaskRun, 'status' | 'publicMessage'>): string {
  const message = publicMessage?.trim() ?? ''
  if (getTaskRunTone(status) === 'ordinary' && isForTheUser(message)) return message
  const labels: Readonly<Record<string, string>> = assignmentCopy.status
  return labels[status.toUpperCase()] ?? assignmentCopy.unknownStatus
}
