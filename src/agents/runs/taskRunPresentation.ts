import type {TaskRun} from '@/data/model/aiTypes'
import {assignmentCopy} from '@/people/assignmentCopy'

/** Tone, colours, stage and label of an agent's run. */

export type RunTone = 'ordinary' | 'attention' | 'completed' | 'failure'

export const TASK_RUN_TONE_COLORS: Readonly<Record<RunTone, string>> = {
  ordinary: '#6F86AA',
  attention: '#D36A32',
  completed: '#45A864',
  failure: '#D05252',
}

export const TASK_RUN_AFFORDANCE_COLOR = '#9CA3AF'
export const TASK_RUN_STAGE_COUNT = 5

/** Stage of a waiting or stopped run whose last active stage is unknown. */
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
  /** Colour of the label and of the current stage's ring. */
  status: string
  current: string
  /** Colour of the completed stages. */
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

/**
 * Returns the stage for the strip below a task. A run that waits or has stopped stays at its last
 * active stage.
 */
export function getTaskRunStage({status, lastActiveStatus}: RunState): number {
  const lastStage = STAGES[lastActiveStatus?.toUpperCase() ?? '']
  const tone = getTaskRunTone(status)
  if (tone === 'attention' || tone === 'failure') return lastStage ?? STOPPED_STAGE
  return STAGES[status.toUpperCase()] ?? lastStage ?? 0
}

/** Returns the row in the detailed timeline, which has an extra row for completed runs. */
export const getTaskRunDetailStage = (run: RunState): number =>
  run.status.toUpperCase() === 'COMPLETED' ? 5 : getTaskRunStage(run)

const MAX_MESSAGE_LENGTH = 120

/** Messages that are meant for the service's developers. */
const TECHNICAL_MESSAGES = [
  /(rabbit|task\.run|ai[- ]?service|gateway|queue id|stack|exception)/i,
  /\b(?:run\s+)?(?:state|status)\s+(?:has\s+)?(?:changed|transitioned|updated|moved)\s+(?:from\s+\w+\s+)?to\s+[A-Z][A-Z0-9_]*\b/i,
]

const isUserFacing = (message: string) =>
  message !== '' &&
  message.length <= MAX_MESSAGE_LENGTH &&
  !TECHNICAL_MESSAGES.some(pattern => pattern.test(message))

/** Returns the agent's message while it works, or else the text for the status. */
export function getTaskRunLabel({
  status,
  publicMessage,
}: Pick<TaskRun, 'status' | 'publicMessage'>): string {
  const message = publicMessage?.trim() ?? ''
  if (getTaskRunTone(status) === 'ordinary' && isUserFacing(message)) return message
  const labels: Readonly<Record<string, string>> = assignmentCopy.status
  return labels[status.toUpperCase()] ?? assignmentCopy.unknownStatus
}
