/** Parses the project manager's responses, whose format varies. */
import {isRecord, UserFacingError} from '@/auth/api/errors'
import {dataCopy} from '../copy'
import {listOf, nullableText, objectOf} from '../store/coerceRecords'
import {objectOrEmpty, firstReason} from '../replyFields'
import type {
  PmAssessment,
  PmPortfolioProject,
  PmPortfolioState,
  PmPortfolioSummary,
  PmProjectState,
} from '../model/aiTypes'

const entries = listOf(
  objectOf({
    risk: nullableText,
    action: nullableText,
    text: nullableText,
    reason: nullableText,
    why: nullableText,
  }),
)
const readAssessment = objectOf({
  status: nullableText,
  headline: nullableText,
  explanation: nullableText,
  currentPhase: objectOf({id: nullableText, title: nullableText, note: nullableText}),
  risks: entries,
  recommendations: entries,
  outcomeChecks: entries,
  periodFacts: entries,
}) as (value: unknown) => PmAssessment | null
const readProjects = listOf(objectOf({workspaceId: nullableText, assessment: readAssessment})) as (
  value: unknown,
) => PmPortfolioProject[]
const readSummary = objectOf({id: nullableText, text: nullableText, createdAt: nullableText}) as (
  value: unknown,
) => PmPortfolioSummary | null

/** Returns the result of a response. Throws for an error, which the service can send with status 200. */
export function unwrapPmResponse(reply: unknown): unknown {
  if (!isRecord(reply)) return reply
  if (reply.ok === false) {
    const {error, message} = reply
    const reason = firstReason(error, objectOrEmpty(error).message, message)
    throw new UserFacingError(reason ?? dataCopy.aiPm.noResponse)
  }
  return reply.result === undefined ? reply : reply.result
}

export function normalizePmProjectResult(
  value: unknown,
): Pick<PmProjectState, 'assessment' | 'emptyState'> {
  if (!isRecord(value)) return {assessment: null, emptyState: null}
  if (!('assessment' in value || 'emptyState' in value)) {
    return {assessment: readAssessment(value), emptyState: null}
  }
  return {
    assessment: readAssessment(value.assessment),
    emptyState: value.emptyState === 'not_enough_activity' ? value.emptyState : null,
  }
}

export interface PmPortfolioResult {
  projects: PmPortfolioProject[]
  summary: PmPortfolioSummary | null
  emptyState: PmPortfolioState['summaryEmptyState']
}

export function normalizePmPortfolioResult(value: unknown): PmPortfolioResult {
  if (!isRecord(value)) return {projects: [], summary: null, emptyState: null}
  const source = isRecord(value.portfolio) ? value.portfolio : value
  const isSummary = typeof source.id === 'string' && typeof source.text === 'string'
  return {
    projects: readProjects(source.projects),
    summary: readSummary(source.summary) ?? (isSummary ? readSummary(source) : null),
    emptyState: source.emptyState === 'no_assessments' ? source.emptyState : null,
  }
}
