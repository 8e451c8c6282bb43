/** Applies the events of running AI analyses to the state. */
import {dataCopy} from '../copy'
import {firstReason} from '../replyFields'
import {isRecord} from '@/auth/api/errors'
import {omitUndefined} from '../model/changes'
import type {
  AiAnalysisCard,
  AiAnalysisContext,
  AiAnalysisResult,
  AiAnalysisRun,
  AiOperation,
  AiState,
} from '../model/aiTypes'

export const aiContextKey = (context: AiAnalysisContext): string =>
  context.type === 'workspace' ? `workspace:${context.workspaceId}` : 'today'

export const aiAnalysisKey = (context: AiAnalysisContext, operation: AiOperation): string =>
  `${aiContextKey(context)}:${operation === 'plan' ? 'next' : operation}`

export const sameAiRun = (
  run: AiAnalysisRun,
  operation: AiOperation,
  context: AiAnalysisContext,
): boolean => run.operation === operation && aiContextKey(run.context) === aiContextKey(context)

export type AnalysisStage = 'progress' | 'summary' | 'card' | 'completed' | 'failed'

/** An event of an analysis job, parsed by `readAnalysisEvent`. */
export interface AnalysisEvent {
  operation: AiOperation
  stage: AnalysisStage
  jobId: string
  context: AiAnalysisContext
  phase: string | null
  summary?: string
  card?: AiAnalysisCard
  result?: AiAnalysisResult
  message?: string
  code?: string
}

const textOf = (value: unknown) => (typeof value === 'string' ? value.trim() : '')

const PHASES: Readonly<Record<string, 'context' | 'generating' | 'saving'>> = {
  collecting_context: 'context',
  collecting: 'context',
  generating: 'generating',
  saving: 'saving',
}

function phaseText(label: unknown, phase: unknown): string | null {
  const name = textOf(phase)
  const phaseKey = Object.hasOwn(PHASES, name) ? PHASES[name] : undefined
  return textOf(label) || (phaseKey ? dataCopy.phases[phaseKey] : name) || null
}

const readContext = (value: unknown): AiAnalysisContext | null => {
  if (!isRecord(value)) return null
  if (value.type !== 'workspace') return {type: 'today'}
  return typeof value.workspaceId === 'string'
    ? {type: 'workspace', workspaceId: value.workspaceId}
    : null
}

/** Parses a socket event of an AI analysis; null if it lacks the data of its stage. */
export function readAnalysisEvent(
  operation: AiOperation,
  stage: AnalysisStage,
  payload: Record<string, unknown>,
): AnalysisEvent | null {
  const {jobId, summary, card, result, message, code} = payload
  const context = readContext(payload.context)
  const isComplete =
    stage === 'summary'
      ? typeof summary === 'string'
      : stage === 'card'
        ? isRecord(card) && Boolean(card.id)
        : stage !== 'completed' || isRecord(result)
  if (typeof jobId !== 'string' || !jobId || !context || !isComplete) return null
  return {
    operation,
    stage,
    jobId,
    context,
    phase: phaseText(payload.label, payload.phase),
    summary: summary as string | undefined,
    card: card as AiAnalysisCard | undefined,
    result: result as AiAnalysisResult | undefined,
    message: textOf(message) || undefined,
    code: textOf(code) || undefined,
  }
}

const withCard = (cards: readonly AiAnalysisCard[], card: AiAnalysisCard) =>
  cards.some(({id}) => id === card.id)
    ? cards.map(other => (other.id === card.id ? card : other))
    : [...cards, card]

function getRunChange(
  event: AnalysisEvent,
  run: AiAnalysisRun | undefined,
): Partial<AiAnalysisRun> {
  const cards = run?.cards ?? []
  const phase = event.phase ?? run?.phase ?? null
  switch (event.stage) {
    case 'progress':
      return {status: 'running', phase: event.phase, error: null}
    case 'summary':
      return {status: 'running', phase, summary: event.summary, error: null}
    case 'card':
      return {status: 'running', phase, cards: withCard(cards, event.card!), error: null}
    case 'completed': {
      const {summary = null, cards: found = []} = event.result!
      return {status: 'ready', phase: null, summary, cards: found, error: null}
    }
    case 'failed': {
      const error = firstReason(event.message, event.code) ?? dataCopy.errors.analysisPrepareFailed
      return {status: 'error', phase: null, error}
    }
  }
}

export const removeRuns = (
  runs: AiState['runsById'],
  isGone: (run: AiAnalysisRun) => boolean,
): AiState['runsById'] => Object.fromEntries(Object.entries(runs).filter(([, run]) => !isGone(run)))

export function applyAnalysisEvent(state: AiState, event: AnalysisEvent): Partial<AiState> {
  const {jobId, operation, context, result} = event
  const run = state.runsById[jobId]
  const runs = removeRuns(
    state.runsById,
    other =>
      other.id !== jobId && other.status === 'queued' && sameAiRun(other, operation, context),
  )
  runs[jobId] = {
    summary: null,
    cards: [],
    ...run,
    ...(getRunChange(event, run) as Pick<AiAnalysisRun, 'status' | 'phase' | 'error'>),
    id: jobId,
    operation,
    context,
  }
  if (event.stage !== 'completed') return {runsById: runs}
  const latest = {latestResult: result!, staleReason: null}
  return {
    runsById: runs,
    analysesByKey: {...state.analysesByKey, [aiAnalysisKey(context, operation)]: latest},
  }
}

/** Returns the analyses in the snapshot that the service sends after each connection. */
export function getSnapshotAnalyses(payload: Record<string, unknown>): Partial<AiState> {
  const entriesOf = (list: unknown) => (Array.isArray(list) ? list.filter(isRecord) : undefined)
  const results = entriesOf(payload.analyses)?.flatMap(({operation, context, result}) => {
    const target = readContext(context)
    return typeof operation === 'string' && target && isRecord(result)
      ? [
          [
            aiAnalysisKey(target, operation as AiOperation),
            {latestResult: result, staleReason: null},
          ],
        ]
      : []
  })
  const runs = entriesOf(payload.activeRuns)?.flatMap(entry => {
    const {jobId, operation, status, phase, summary, cards} = entry
    const context = readContext(entry.context)
    if (!(jobId && operation && context && status)) return []
    const run = {
      id: jobId,
      operation,
      context,
      status,
      phase: phase ?? null,
      summary: summary ?? null,
      cards: Array.isArray(cards) ? cards : [],
      error: null,
    } as AiAnalysisRun
    return [[run.id, run]]
  })
  return omitUndefined({
    analysesByKey: results && (Object.fromEntries(results) as AiState['analysesByKey']),
    runsById: runs && (Object.fromEntries(runs) as AiState['runsById']),
  })
}
