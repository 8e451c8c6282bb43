/** Next steps: parsing the service's suggestions and turning them into tasks. */
import {isRecord} from '@/auth/api/errors'
import {plainText, readEach, textOrNull} from '@/data/replyFields'
import {type Task, TaskPriority, TaskStatus, type Workspace} from '@/data/types'
import {startOfDay} from '@/i18n/dates'
import {appendToUserContext} from '../aiSheet/appendToUserContext'

export interface NextStep {
  id: string
  workspaceId: string | null
  title: string
  description: string | null
  durationMinutes: number | null
  impact: string | null
  category: string | null
  reason: string
}

/** Whether the new tasks are scheduled for today or only added to their project. */
export type StepTarget = 'today' | 'workspace'

/** The `context` value for searching all projects. */
export const ALL_WORKSPACES = 'all_workspaces'

function toStep(value: unknown): NextStep | null {
  if (!isRecord(value)) return null
  const id = plainText(value.id)
  const title = plainText(value.title)
  if (!id || !title) return null
  return {
    id,
    workspaceId: textOrNull(value.workspaceId),
    title,
    description: textOrNull(value.description),
    durationMinutes: typeof value.durationMinutes === 'number' ? value.durationMinutes : null,
    impact: textOrNull(value.impact),
    category: textOrNull(value.category),
    reason: textOrNull(value.reason) ?? '',
  }
}

export function normalizeNextStepsResponse(reply: unknown): NextStep[] {
  if (!isRecord(reply)) return []
  const content = isRecord(reply.data) ? reply.data : reply
  return readEach(Array.isArray(content.steps) ? content.steps : [content], toStep)
}

interface NextStepQuestion {
  /** A project ID or `ALL_WORKSPACES`. */
  context: string
  contextText: string
  /** Local date, "YYYY-MM-DD". */
  date: string
  /** Steps already shown, which the service must not repeat. */
  previousSteps?: readonly NextStep[]
}

/** Returns the request body. `JSON.stringify` omits undefined fields. */
export const nextStepsBody = ({
  context,
  contextText,
  date,
  previousSteps = [],
}: NextStepQuestion): string =>
  JSON.stringify({
    contextType: context === ALL_WORKSPACES ? ALL_WORKSPACES : 'workspace',
    workspaceId: context === ALL_WORKSPACES ? undefined : context,
    userContext: contextText.trim() || undefined,
    date,
    previousSteps:
      previousSteps.length > 0
        ? previousSteps.map(({id, workspaceId, title}) => ({id, workspaceId, title}))
        : undefined,
  })

/** Returns the step's own project, or else the selected one. */
export const getStepProjectId = (step: NextStep, chosen: Workspace | undefined): string | null =>
  step.workspaceId || chosen?.id || null

const stepText = ({description, reason}: NextStep): string => description || reason

/**
 * Converts a step to a task. The Today screen lists only scheduled tasks, so its steps get a date.
 */
export const toNewTask = (
  step: NextStep,
  chosen: Workspace | undefined,
  target: StepTarget,
  today: Date,
): Partial<Task> => ({
  title: step.title,
  description: stepText(step),
  workspaceId: getStepProjectId(step, chosen),
  priority: TaskPriority.None,
  ...(target === 'today'
    ? {
        status: TaskStatus.Today,
        scheduledAt: startOfDay(today).toISOString(),
        scheduledHasTime: false,
      }
    : {status: TaskStatus.Inbox}),
  ...(step.durationMinutes !== null && {durationMinutes: step.durationMinutes}),
})

/** Converts a step to a task for `TaskListCard`. */
export function toSuggestedTask(
  step: NextStep,
  chosen: Workspace | undefined,
  workspaces: readonly Workspace[],
): Task {
  const workspace = workspaces.find(({id}) => id === step.workspaceId) ?? chosen ?? null
  return {
    id: step.id,
    title: step.title,
    description: stepText(step),
    durationMinutes: step.durationMinutes,
    workspace,
    workspaceId: step.workspaceId ?? workspace?.id ?? null,
    priority: TaskPriority.None,
    status: TaskStatus.Inbox,
    scheduledAt: null,
    scheduledHasTime: false,
    deadline: null,
    deadlineHasTime: false,
    completedAt: null,
    archivedAt: null,
  }
}

/** Appends a chip's text unless it is already included. */
export const appendToUserContextOnce = (text: string, wish: string): string =>
  text.includes(wish) ? text : appendToUserContext(text, wish)
