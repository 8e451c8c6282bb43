import {isRecord, UserFacingError} from '@/auth/api/errors'
import {systemCopy} from '@/i18n/systemCopy'

/** An AI briefing for a call. */
export interface CallPreparation {
  brief: string
  discussionPoints: string[]
  questions: string[]
  expectedDecisions: string[]
}

const readTexts = (value: unknown): string[] =>
  (Array.isArray(value) ? value : []).flatMap(entry =>
    typeof entry === 'string' ? entry.trim() || [] : [],
  )

export function normalizeCallPreparation(reply: unknown): CallPreparation {
  const {invalid, noBrief} = systemCopy.callPreparation
  if (typeof reply !== 'object' || reply === null) throw new UserFacingError(invalid)
  const fields = isRecord(reply) ? reply : {}
  const brief = typeof fields.brief === 'string' ? fields.brief.trim() : ''
  if (!brief) throw new UserFacingError(noBrief)
  return {
    brief,
    discussionPoints: readTexts(fields.discussionPoints),
    questions: readTexts(fields.questions),
    expectedDecisions: readTexts(fields.expectedDecisions),
  }
}
