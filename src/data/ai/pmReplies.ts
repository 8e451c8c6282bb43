/** What the project manager's replies hold, in whichever of their forms they come. */
import {isRecord, WordedError} from '@/auth/api/errors'
import {dataCopy} from '../copy'
import type {
  PmAssessment,
  PmPortfolioProject,
  PmPortfolioState,
  PmPortfolioSummary,
  PmProjectState,
} from '../types'
import {fieldsOf, firstReason} from '../replyFields'

/** The result in a reply. The service also tells a failure with status 200. */
export function unwrapPmResponse(reply: unknown): unknown {
  if (!isRecord(reply)) return reply
  if (reply.ok === false) {
    const {error, message} = reply
    const reason = firstReason(error, fieldsOf(error).message, message)
    throw new WordedError(reason ?? dataCopy.aiPm.noResponse)
  }
  return reply.result === undefined ? reply : reply.result
}

export function normalizePmProjectResult(
  value: unknown,
): Pick<PmProjectState, 'assessment' | 'emptyState'> {
  if (!isRecord(value)) return {assessment: null, emptyState: null}
  if (!('assessment' in value || 'emptyState' in value)) {
    return {assessment: value as PmAssessment, emptyState: null}
  }
  return {
    assessment: (value.assessment as PmAssessment | undefined) ?? null,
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
    projects: Array.isArray(source.projects) ? (source.projects as PmPortfolioProject[]) : [],
    summary: (source.summary as PmPortfolioSummary | undefined) ?? (isSummary ? source : null),
    emptyState: source.emptyState === 'no_assessments' ? source.emptyState : null,
  }
}
