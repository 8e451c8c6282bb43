/** What the project manager's replies hold, in whichever of their forms they come. */
import {WordedError} from '@/auth/api/errors'
import {dataCopy} from '../copy'
import {isObject} from '../model/changes'
import type {
  PmAssessment,
  PmPortfolioProject,
  PmPortfolioState,
  PmPortfolioSummary,
  PmProjectState,
} from '../types'

const isWritten = (value: unknown): value is string =>
  typeof value === 'string' && value.trim() !== ''

/** The result in a reply. The service also tells a failure with status 200. */
export function unwrapPmResponse(reply: unknown): unknown {
  if (!isObject(reply)) return reply
  if (reply.ok === false) {
    const {error, message} = reply
    const reasons = [error, isObject(error) ? error.message : null, message]
    throw new WordedError(reasons.find(isWritten) ?? dataCopy.aiPm.noResponse)
  }
  return reply.result === undefined ? reply : reply.result
}

export function normalizePmProjectResult(
  value: unknown,
): Pick<PmProjectState, 'assessment' | 'emptyState'> {
  if (!isObject(value)) return {assessment: null, emptyState: null}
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
  if (!isObject(value)) return {projects: [], summary: null, emptyState: null}
  const source = isObject(value.portfolio) ? value.portfolio : value
  const isSummary = typeof source.id === 'string' && typeof source.text === 'string'
  return {
    projects: Array.isArray(source.projects) ? (source.projects as PmPortfolioProject[]) : [],
    summary: (source.summary as PmPortfolioSummary | undefined) ?? (isSummary ? source : null),
    emptyState: source.emptyState === 'no_assessments' ? source.emptyState : null,
  }
}
