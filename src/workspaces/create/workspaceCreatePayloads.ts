import {isRecord} from '@/auth/api/errors'
import {findFirstText, objectOrEmpty, textOrNull} from '@/data/replyFields'
import {coerceFieldTypes} from '@/data/store/coerceRecords'
import type {
  CalendarEvent,
  Note,
  ProductivityStrategy,
  Task,
  Workspace,
  WorkspacePhase,
} from '@/data/types'
import {WorkspaceType} from '@/data/types'
import {getApiLocale, getDeviceTimeZone} from '@/i18n/locale'
import {workspacesCopy} from '../copy'
import {computePillColors} from '../palette'
import type {WorkspaceDraft} from './draft'

/** Requests and responses for creating a workspace with the AI. */

const QUESTION_TYPES = ['single_select', 'multi_select', 'yes_no', 'short_text'] as const

export interface WorkspaceQuestion {
  id: string
  type: (typeof QUESTION_TYPES)[number]
  question: string
  options?: string[]
  why_needed?: string
  required?: boolean
  placeholder?: string
}

/** Answers by question ID. A multiple choice has a list of the selected labels. */
export type QuestionAnswers = Readonly<Record<string, string | readonly string[]>>

export const isAnswered = (answer: string | readonly string[] | undefined): boolean =>
  typeof answer === 'string' ? answer.trim() !== '' : (answer?.length ?? 0) > 0

export function toWorkspaceCreateBody(
  userText: string,
  answers: QuestionAnswers | undefined,
  now: Date,
) {
  const givenAnswers = Object.entries(answers ?? {})
    .filter(([, answer]) => isAnswered(answer))
    .map(([questionId, answer]) => ({questionId, answer}))
  return {
    userText,
    locale: getApiLocale(),
    timezone: getDeviceTimeZone(),
    now: now.toISOString(),
    ...(givenAnswers.length > 0 && {answers: givenAnswers}),
  }
}

const getQuestionOptionLabel = (option: unknown): string =>
  textOrNull(isRecord(option) ? option.label : option) ?? ''

const normalizeWorkspaceQuestion = (
  raw: Readonly<Record<string, unknown>>,
  index: number,
): WorkspaceQuestion => ({
  id: String(typeof raw.id === 'string' || typeof raw.id === 'number' ? raw.id : index),
  type: QUESTION_TYPES.find(type => type === raw.type) ?? 'short_text',
  question: textOrNull(raw.question) ?? '',
  options: Array.isArray(raw.options)
    ? raw.options.map(getQuestionOptionLabel).filter(Boolean)
    : undefined,
  why_needed: textOrNull(raw.why_needed) || textOrNull(raw.whyNeeded) || undefined,
  required: raw.required === true,
  placeholder: textOrNull(raw.placeholder) || undefined,
})

export const normalizeWorkspaceQuestions = (value: unknown): WorkspaceQuestion[] =>
  Array.isArray(value) ? value.filter(isRecord).map(normalizeWorkspaceQuestion) : []

/** Returns the list unchanged, because its elements are sent back to the service as they are. */
const asList = <Item>(value: unknown) => (Array.isArray(value) ? (value as Item[]) : [])

export function normalizeWorkspaceProposalDraft(
  raw: Readonly<Record<string, unknown>>,
  occupiedColors: readonly string[] = [],
): WorkspaceDraft {
  const {phases, productivityStrategy} = coerceFieldTypes<Partial<Workspace>>('workspace', {
    phases: asList<WorkspacePhase>(raw.phases),
    productivityStrategy: raw.productivityStrategy as ProductivityStrategy | undefined,
  })
  return {
    name: findFirstText(raw.name) ?? workspacesCopy.defaults.newProject,
    goal: findFirstText(raw.goal) ?? '',
    icon: textOrNull(raw.icon) || 'Folder',
    ...computePillColors(textOrNull(raw.name) || 'workspace', 0, occupiedColors),
    type: raw.type === WorkspaceType.Work ? WorkspaceType.Work : WorkspaceType.Personal,
    visibility: raw.visibility === 'Shared' ? 'Shared' : 'Private',
    phases: phases ?? [],
    initialTasks: asList<Partial<Task>>(raw.initialTasks),
    calendarEvents: asList<Partial<CalendarEvent>>(raw.calendarEvents),
    notes: asList<Partial<Note>>(raw.notes),
    productivityStrategy: productivityStrategy ?? null,
  }
}

/** Returns the error message for a response with neither questions nor a draft. */
export function getWorkspaceCreateStatusMessage(reply: unknown): string {
  const {status, redirectMessage, message, reason, error} = objectOrEmpty(reply)
  const texts = workspacesCopy.ai
  if (status === 'not_workspace_request')
    return textOrNull(redirectMessage) || texts.notProjectRequest
  if (status === 'blocked') return textOrNull(message) || textOrNull(reason) || texts.blocked
  if (status === 'unavailable') return textOrNull(message) || textOrNull(error) || texts.unavailable
  return texts.createFailed
}

type CreateResult =
  | {kind: 'questions'; questions: WorkspaceQuestion[]}
  | {kind: 'proposal'; draft: WorkspaceDraft}
  | {kind: 'refused'; message: string}

export function parseWorkspaceCreateResponse(
  reply: unknown,
  occupiedColors: readonly string[],
): CreateResult {
  if (isRecord(reply) && reply.status === 'needs_clarification') {
    const questions = normalizeWorkspaceQuestions(reply.questions)
    return questions.length > 0
      ? {kind: 'questions', questions}
      : {kind: 'refused', message: workspacesCopy.ai.noQuestions}
  }
  if (isRecord(reply) && reply.status === 'ready_for_preview' && isRecord(reply.workspaceDraft)) {
    const draft = normalizeWorkspaceProposalDraft(reply.workspaceDraft, occupiedColors)
    return {kind: 'proposal', draft}
  }
  return {kind: 'refused', message: getWorkspaceCreateStatusMessage(reply)}
}
