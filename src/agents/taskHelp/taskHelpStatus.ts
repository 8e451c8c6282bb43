import {taskHelpStatusCopy} from '@/i18n/miscCopy/helpRun'
import {type RunTone, TASK_RUN_AFFORDANCE_COLOR} from '../runs/taskRunPresentation'

/** Statuses of task help: their names at the service and in the app, and how they are shown. */

/** The statuses of a task-help run as the service writes them. */
const WIRE_STATUSES = [
  'understanding',
  'clarification',
  'planning',
  'reviewing',
  'ready',
  'failed',
  'cancelled',
]

export const isTaskHelpRunStatusValue = (value: unknown): value is string =>
  typeof value === 'string' && WIRE_STATUSES.includes(value.trim().toLowerCase())

interface StatusLook {
  phase: TaskHelpPhase
  stage: number
  tone: RunTone
}

type TaskHelpPhase = 'CLARIFICATION' | 'PREPARATION' | 'RESULT'

export const TASK_HELP_STAGE_COUNT = 4

/** The appearance of each run status, in the order of a run's progress. */
const STATUS_APPEARANCES = {
  UNDERSTANDING: {phase: 'CLARIFICATION', stage: 0, tone: 'ordinary'},
  WAITING_FOR_INPUT: {phase: 'CLARIFICATION', stage: 0, tone: 'attention'},
  RESOLVING_INPUT: {phase: 'CLARIFICATION', stage: 0, tone: 'ordinary'},
  PLANNING: {phase: 'PREPARATION', stage: 1, tone: 'ordinary'},
  REVIEWING: {phase: 'PREPARATION', stage: 2, tone: 'ordinary'},
  REPAIRING: {phase: 'PREPARATION', stage: 2, tone: 'ordinary'},
  READY: {phase: 'RESULT', stage: 3, tone: 'completed'},
  CREATING_SUBTASKS: {phase: 'RESULT', stage: 3, tone: 'ordinary'},
  COMPLETED: {phase: 'RESULT', stage: 3, tone: 'completed'},
  FAILED: {phase: 'RESULT', stage: 0, tone: 'failure'},
  CANCELLED: {phase: 'RESULT', stage: 0, tone: 'failure'},
} as const satisfies Record<string, StatusLook>

export type TaskHelpStatus = keyof typeof STATUS_APPEARANCES

/** Other names that the service uses for a status. */
const STATUS_ALIASES: Readonly<Record<string, TaskHelpStatus>> = {
  CLARIFICATION: 'WAITING_FOR_INPUT',
  NEEDS_CLARIFICATION: 'WAITING_FOR_INPUT',
  NEEDS_INPUT: 'WAITING_FOR_INPUT',
  OK: 'READY',
  SUCCESS: 'READY',
  BLOCKED: 'FAILED',
  UNAVAILABLE: 'FAILED',
  ERROR: 'FAILED',
}

const isTaskHelpStatus = (word: string): word is TaskHelpStatus =>
  Object.hasOwn(STATUS_APPEARANCES, word)

/**
 * Converts a status from the service. An unknown one means that the run has just started, never
 * that it failed.
 */
export function normalizeTaskHelpStatus(value: unknown): TaskHelpStatus {
  const name = typeof value === 'string' ? value.trim().toUpperCase() : ''
  return isTaskHelpStatus(name) ? name : (STATUS_ALIASES[name] ?? 'UNDERSTANDING')
}

/** Returns whether the run is over. Its result may still be turned into subtasks. */
export const isTaskHelpTerminal = (status: TaskHelpStatus): boolean =>
  status === 'READY' || status === 'COMPLETED' || status === 'FAILED' || status === 'CANCELLED'

export const isTaskHelpRunActive = (status: TaskHelpStatus): boolean => !isTaskHelpTerminal(status)

/** Returns whether the service is working and the user has nothing to answer. */
export const isTaskHelpPending = (status: TaskHelpStatus): boolean =>
  isTaskHelpRunActive(status) && status !== 'WAITING_FOR_INPUT'

export const getTaskHelpPhase = (status: TaskHelpStatus): TaskHelpPhase =>
  STATUS_APPEARANCES[status].phase
export const getTaskHelpStage = (status: TaskHelpStatus): number => STATUS_APPEARANCES[status].stage
export const getTaskHelpTone = (status: TaskHelpStatus): RunTone => STATUS_APPEARANCES[status].tone

export const TASK_HELP_TONE_COLORS: Readonly<Record<RunTone, string>> = {
  ordinary: '#7B6BB0',
  attention: '#D36A32',
  completed: '#45A864',
  failure: '#D05252',
}

export function getTaskHelpVisualColors(status: TaskHelpStatus) {
  const tone = getTaskHelpTone(status)
  return {
    tone,
    status: TASK_HELP_TONE_COLORS[tone],
    /** Colour of the completed stages. */
    progress: TASK_HELP_TONE_COLORS[tone === 'completed' ? 'completed' : 'ordinary'],
    affordance: TASK_RUN_AFFORDANCE_COLOR,
  }
}

/** Returns the service's message, or else the text for the status. */
export const getTaskHelpFooterLabel = (status: TaskHelpStatus, publicMessage: unknown): string =>
  (typeof publicMessage === 'string' && publicMessage.trim()) || taskHelpStatusCopy.statuses[status]
