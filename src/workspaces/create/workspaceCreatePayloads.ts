import {isRecord} from '@/auth/api/errors'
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

/** What is sent when a project is to be made of a sentence, and what comes back. */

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

/** By question. For a choice it holds the labels that were picked. */
export type QuestionAnswers = Readonly<Record<string, string | readonly string[]>>

export const isAnswered = (answer: string | readonly string[] | undefined): boolean =>
  typeof answer === 'string' ? answer.trim() !== '' : (answer?.length ?? 0) > 0

export function toWorkspaceCreateBody(
  userText: string,
  answers: QuestionAnswers | undefined,
  now: Date,
) {
  const given = Object.entries(answers ?? {})
    .filter(([, answer]) => isAnswered(answer))
    .map(([questionId, answer]) => ({questionId, answer}))
  return {
    userText,
    locale: getApiLocale(),
    timezone: getDeviceTimeZone(),
    now: now.toISOString(),
    ...(given.length > 0 && {answers: given}),
  }
}

const textOr = <Otherwise>(value: unknown, otherwise: Otherwise) =>
  typeof value === 'string' && value ? value : otherwise

const getQuestionOptionLabel = (option: unknown): string =>
  typeof option === 'string' ? option : isRecord(option) ? textOr(option.label, '') : ''

const normalizeWorkspaceQuestion = (
  raw: Readonly<Record<string, unknown>>,
  index: number,
): WorkspaceQuestion => ({
  id: String(typeof raw.id === 'string' || typeof raw.id === 'number' ? raw.id : index),
  type: QUESTION_TYPES.find(type => type === raw.type) ?? 'short_text',
  question: textOr(raw.question, ''),
  options: Array.isArray(raw.options)
    ? raw.options.map(getQuestionOptionLabel).filter(Boolean)
    : undefined,
  why_needed: textOr(raw.why_needed, textOr(raw.whyNeeded, undefined)),
  required: raw.required === true,
  placeholder: textOr(raw.placeholder, undefined),
})

export const normalizeWorkspaceQuestions = (value: unknown): WorkspaceQuestion[] =>
  Array.isArray(value) ? value.filter(isRecord).map(normalizeWorkspaceQuestion) : []

/** The parts of a list stay as the service sent them, and go back with the user's changes. */
const listOf = <Item>(value: unknown) => (Array.isArray(value) ? (value as Item[]) : [])

export function normalizeWorkspaceProposalDraft(
  raw: Readonly<Record<string, unknown>>,
  occupiedColors: readonly string[] = [],
): WorkspaceDraft {
  const {phases, productivityStrategy} = coerceFieldTypes<Partial<Workspace>>('workspace', {
    phases: listOf<WorkspacePhase>(raw.phases),
    productivityStrategy: raw.productivityStrategy as ProductivityStrategy | undefined,
  })
  return {
    name: textOr(raw.name, '').trim() || workspacesCopy.defaults.newProject,
    goal: textOr(raw.goal, '').trim(),
    icon: textOr(raw.icon, 'Folder'),
    ...computePillColors(textOr(raw.name, 'workspace'), 0, occupiedColors),
    type: raw.type === WorkspaceType.Work ? WorkspaceType.Work : WorkspaceType.Personal,
    visibility: raw.visibility === 'Shared' ? 'Shared' : 'Private',
    phases: phases ?? [],
    initialTasks: listOf<Partial<Task>>(raw.initialTasks),
    calendarEvents: listOf<Partial<CalendarEvent>>(raw.calendarEvents),
    notes: listOf<Partial<Note>>(raw.notes),
    productivityStrategy: productivityStrategy ?? null,
  }
}

/** Why the sentence gave neither questions nor a proposal. */
export function getWorkspaceCreateStatusMessage(reply: unknown): string {
  const {status, redirectMessage, message, reason, error} = isRecord(reply)
    ? reply
    : ({} as Record<string, unknown>)
  const texts = workspacesCopy.ai
  if (status === 'not_workspace_request') return textOr(redirectMessage, texts.notProjectRequest)
  if (status === 'blocked') return textOr(message, textOr(reason, texts.blocked))
  if (status === 'unavailable') return textOr(message, textOr(error, texts.unavailable))
  return texts.createFailed
}

type CreateResult =
  | {kind: 'questions'; questions: WorkspaceQuestion[]}
  | {kind: 'proposal'; draft: WorkspaceDraft}
  | {kind: 'refused'; message: string}

export function readCreateReply(reply: unknown, occupiedColors: readonly string[]): CreateResult {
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
