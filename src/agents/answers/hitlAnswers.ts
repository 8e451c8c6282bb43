import type {
  TaskRunAnswer,
  TaskRunInputPayload,
  TaskRunInputQuestion,
  TaskRunInputRequest,
} from '@/data/model/aiTypes'

/** Draft of the answers to the questions of an agent run or of task help. */
export interface TaskRunInputDraft {
  /** Selected option IDs by question ID. */
  selectedOptionIds: Readonly<Record<string, readonly string[]>>
  /** Texts by question ID: a custom answer, or a comment on the selected option. */
  questionTexts: Readonly<Record<string, string>>
  /** A free-text answer to the whole request, not to one of its questions. */
  freeResponse: string
  skippedQuestionIds: readonly string[]
}

export const EMPTY_TASK_RUN_INPUT_DRAFT: TaskRunInputDraft = {
  selectedOptionIds: {},
  questionTexts: {},
  freeResponse: '',
  skippedQuestionIds: [],
}

/** Result of sending an answer. "outdated" means that the request has changed meanwhile. */
export type AnswerOutcome = 'taken' | 'outdated' | 'refused'

// Types of questions

const MULTIPLE_CHOICE = [
  'multi',
  'multiple',
  'multi_select',
  'multi-select',
  'multiselect',
  'multiple_choice',
  'checkbox',
  'checkboxes',
]

const normalizeKind = (value: string | null) => value?.trim().toLowerCase() ?? ''
const isMultipleChoice = (value: string | null) => MULTIPLE_CHOICE.includes(normalizeKind(value))

/** Returns whether several options can be selected instead of only one. */
export const isTaskRunQuestionMultiple = (question: TaskRunInputQuestion): boolean =>
  isMultipleChoice(question.type) ||
  question.multiple === true ||
  question.allowMultiple === true ||
  isMultipleChoice(question.selectionMode) ||
  isMultipleChoice(question.selectionType)

/** Returns whether the question is primarily answered with a text, even if it has options. */
export const isTaskRunQuestionText = ({type, options}: TaskRunInputQuestion): boolean =>
  ['text', 'textarea'].includes(normalizeKind(type)) || options.length === 0

export const isTaskRunQuestionTextarea = ({type}: TaskRunInputQuestion): boolean =>
  normalizeKind(type) === 'textarea'

export const getTaskRunInputRequestMessage = (
  request: TaskRunInputRequest | null | undefined,
): string =>
  [request?.prompt, request?.message, request?.text, request?.title]
    .map(text => text?.trim())
    .find(Boolean) ?? ''

// Editing the draft

const without = (ids: readonly string[], id: string) => ids.filter(other => other !== id)

/** Answering a question ends the skip. */
const withoutSkip = (draft: TaskRunInputDraft, questionId: string): TaskRunInputDraft => ({
  ...draft,
  skippedQuestionIds: without(draft.skippedQuestionIds, questionId),
})

export function toggleAnswerOption(
  draft: TaskRunInputDraft,
  questionId: string,
  optionId: string,
  multiple: boolean,
): TaskRunInputDraft {
  const chosen = draft.selectedOptionIds[questionId] ?? []
  const others = multiple ? chosen : []
  const next = chosen.includes(optionId) ? without(chosen, optionId) : [...others, optionId]
  return {
    ...withoutSkip(draft, questionId),
    selectedOptionIds: {...draft.selectedOptionIds, [questionId]: next},
  }
}

export const setAnswerText = (
  draft: TaskRunInputDraft,
  questionId: string,
  text: string,
): TaskRunInputDraft => ({
  ...withoutSkip(draft, questionId),
  questionTexts: {...draft.questionTexts, [questionId]: text},
})

/** Skips a question, or restores it with the answers given before. */
export const toggleSkippedQuestion = (
  draft: TaskRunInputDraft,
  questionId: string,
): TaskRunInputDraft => ({
  ...draft,
  skippedQuestionIds: draft.skippedQuestionIds.includes(questionId)
    ? without(draft.skippedQuestionIds, questionId)
    : [...draft.skippedQuestionIds, questionId],
})

/** Adds dictated text to the general answer on a new line. */
export function appendDictatedText(draft: TaskRunInputDraft, dictated: string): TaskRunInputDraft {
  const text = dictated.trim()
  if (text === '') return draft
  const lines = [draft.freeResponse.trim(), text].filter(Boolean)
  return {...draft, freeResponse: lines.join('\n')}
}

// Payload

const textOrNull = (text: string | undefined) => text?.trim() || null

function answerQuestion(question: TaskRunInputQuestion, draft: TaskRunInputDraft): TaskRunAnswer[] {
  const questionId = question.id.trim()
  const chosen = new Set(draft.selectedOptionIds[question.id]?.map(id => id.trim()))
  const offered = new Set(question.options.map(({id}) => id?.trim() ?? '').filter(Boolean))
  const picked = [...offered].filter(id => chosen.has(id))
  const text = textOrNull(draft.questionTexts[question.id])
  if (picked.length === 0) return text ? [{questionId, selectedOptionId: null, text}] : []
  return picked
    .slice(0, isTaskRunQuestionMultiple(question) ? undefined : 1)
    .map((selectedOptionId, index) => ({
      questionId,
      selectedOptionId,
      text: index === 0 ? text : null,
    }))
}

export function serializeTaskRunInput(
  request: TaskRunInputRequest,
  draft: TaskRunInputDraft,
  {expectedRevision}: {expectedRevision?: number | null} = {},
): TaskRunInputPayload {
  const skipped = new Set(draft.skippedQuestionIds.map(id => id.trim()))
  const questions = request.questions.filter(({id}) => id.trim() !== '')
  const isSkipped = ({id}: TaskRunInputQuestion) => skipped.has(id.trim())
  return {
    inputRequestId: request.id,
    answers: questions
      .filter(question => !isSkipped(question))
      .flatMap(question => answerQuestion(question, draft)),
    freeResponse: textOrNull(draft.freeResponse),
    skippedQuestionIds: questions.filter(isSkipped).map(({id}) => id.trim()),
    ...(Number.isFinite(expectedRevision) && {expectedRevision: expectedRevision!}),
  }
}

/**
 * Returns whether there is something to send: an answer, a skipped question or a general answer.
 */
export const hasTaskRunInput = (payload: TaskRunInputPayload): boolean =>
  Boolean(payload.freeResponse?.trim()) ||
  payload.answers.length > 0 ||
  payload.skippedQuestionIds.length > 0
