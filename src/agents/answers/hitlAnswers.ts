import type {
  TaskRunAnswer,
  TaskRunInputPayload,
  TaskRunInputQuestion,
  TaskRunInputRequest,
} from '@/data/model/aiTypes'

/** What the user answers when an agent or the help with a task asks back. */
export interface TaskRunInputDraft {
  /** By question. */
  selectedOptionIds: Readonly<Record<string, readonly string[]>>
  /** By question: an answer of one's own, or a comment on a chosen option. */
  questionTexts: Readonly<Record<string, string>>
  /** Answers the whole request. */
  freeResponse: string
  skippedQuestionIds: readonly string[]
}

export const EMPTY_TASK_RUN_INPUT_DRAFT: TaskRunInputDraft = {
  selectedOptionIds: {},
  questionTexts: {},
  freeResponse: '',
  skippedQuestionIds: [],
}

/** What became of an answer that was sent. "outdated": something else is asked by now. */
export type AnswerOutcome = 'taken' | 'outdated' | 'refused'

// Which kind of question it is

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

const kindOf = (value: string | null) => value?.trim().toLowerCase() ?? ''
const isMultipleChoice = (value: string | null) => MULTIPLE_CHOICE.includes(kindOf(value))

/** Takes several options; any other question takes one at most. */
export const isTaskRunQuestionMultiple = (question: TaskRunInputQuestion): boolean =>
  isMultipleChoice(question.type) ||
  question.multiple === true ||
  question.allowMultiple === true ||
  isMultipleChoice(question.selectionMode) ||
  isMultipleChoice(question.selectionType)

/** Is answered in words first, whatever options it offers. */
export const isTaskRunQuestionText = ({type, options}: TaskRunInputQuestion): boolean =>
  ['text', 'textarea'].includes(kindOf(type)) || options.length === 0

export const isTaskRunQuestionTextarea = ({type}: TaskRunInputQuestion): boolean =>
  kindOf(type) === 'textarea'

export const getTaskRunInputRequestMessage = (
  request: TaskRunInputRequest | null | undefined,
): string =>
  [request?.prompt, request?.message, request?.text, request?.title]
    .map(text => text?.trim())
    .find(Boolean) ?? ''

// Editing the draft

const without = (ids: readonly string[], id: string) => ids.filter(other => other !== id)

/** Who answers a question no longer skips it. */
const answering = (draft: TaskRunInputDraft, questionId: string): TaskRunInputDraft => ({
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
    ...answering(draft, questionId),
    selectedOptionIds: {...draft.selectedOptionIds, [questionId]: next},
  }
}

export const typeQuestionText = (
  draft: TaskRunInputDraft,
  questionId: string,
  text: string,
): TaskRunInputDraft => ({
  ...answering(draft, questionId),
  questionTexts: {...draft.questionTexts, [questionId]: text},
})

/** What was answered so far comes back when the question is no longer skipped. */
export const toggleSkippedQuestion = (
  draft: TaskRunInputDraft,
  questionId: string,
): TaskRunInputDraft => ({
  ...draft,
  skippedQuestionIds: draft.skippedQuestionIds.includes(questionId)
    ? without(draft.skippedQuestionIds, questionId)
    : [...draft.skippedQuestionIds, questionId],
})

/** The general answer with what was dictated on a new line. */
export function appendDictatedText(draft: TaskRunInputDraft, dictated: string): TaskRunInputDraft {
  const text = dictated.trim()
  if (text === '') return draft
  const lines = [draft.freeResponse.trim(), text].filter(Boolean)
  return {...draft, freeResponse: lines.join('\n')}
}

// Sending it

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

/** One answer, one skipped question or a general answer is enough to send. */
export const hasTaskRunInput = (payload: TaskRunInputPayload): boolean =>
  Boolean(payload.freeResponse?.trim()) ||
  payload.answers.length > 0 ||
  payload.skippedQuestionIds.length > 0
