import {UserFacingError} from '@/auth/api/errors'
import {findFirstText, objectOrEmpty, readEach} from '@/data/replyFields'
import {systemCopy} from '@/i18n/systemCopy'

/** An AI briefing for a call. */
export interface CallPreparation {
  brief: string
  discussionPoints: string[]
  questions: string[]
  expectedDecisions: string[]
}

const readTexts = (value: unknown): string[] => readEach(value, entry => findFirstText(entry))

export function normalizeCallPreparation(reply: unknown): CallPreparation {
  const {invalid, noBrief} = systemCopy.callPreparation
  if (typeof reply !== 'object' || reply === null) throw new UserFacingError(invalid)
  const fields = objectOrEmpty(reply)
  const brief = findFirstText(fields.brief)
  if (!brief) throw new UserFacingError(noBrief)
  return {
    brief,
    discussionPoints: readTexts(fields.discussionPoints),
    questions: readTexts(fields.questions),
    expectedDecisions: readTexts(fields.expectedDecisions),
  }
}
