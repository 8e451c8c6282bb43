import {isRecord, UserFacingError} from '@/auth/api/errors'
import {systemCopy} from '@/i18n/systemCopy'

/** What an AI has to say before a call. */
export interface CallPreparation {
  brief: string
  discussionPoints: string[]
  questions: string[]
  expectedDecisions: string[]
}

const textsIn = (value: unknown): string[] =>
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
    discussionPoints: textsIn(fields.discussionPoints),
    questions: textsIn(fields.questions),
    expectedDecisions: textsIn(fields.expectedDecisions),
  }
}
