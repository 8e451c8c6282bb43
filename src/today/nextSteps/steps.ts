/** Next steps: what the service suggests for the user's projects, and the tasks that come of it. */
import {isRecord} from '@/auth/api/errors'
import {plainText, textOrNull} from '@/data/replyFields'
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

/** Where the tasks are to go. */
export type StepTarget = 'today' | 'workspace'

/** Where the service looks: in all projects, or in the one of this id. */
export const ALL_WORKSPACES = 'all_workspaces'

function toStep(value: unknown): NextStep[] {
  if (!isRecord(value)) return []
  const id = plainText(value.id)
  const title = plainText(value.title)
  if (!id || !title) return []
  return [
    {
      id,
      workspaceId: textOrNull(value.workspaceId),
      title,
      description: textOrNull(value.description),
      durationMinutes: typeof value.durationMinutes === 'number' ? value.durationMinutes : null,
      impact: textOrNull(value.impact),
      category: textOrNull(value.category),
      reason: textOrNull(value.reason) ?? '',
    },
  ]
}

export function normalizeNextStepsResponse(reply: unknown): NextStep[] {
  if (!isRecord(reply)) return []
  const content = isRecord(reply.data) ? reply.data : reply
  return (Array.isArray(content.steps) ? content.steps : [content]).flatMap(toStep)
}

interface NextStepQuestion {
  /** A project's id, or `ALL_WORKSPACES`. */
  context: string
  contextText: string
  /** The local day. */
  date: string
  /** What was shown before and is not wanted again. */
  previousSteps?: readonly NextStep[]
}

/** The request's body. What has no value is left out of the JSON. */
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

/** The project that a step belongs to: its own, else the one that was searched. */
export const projectIdOf = (step: NextStep, chosen: Workspace | undefined): string | null =>
  step.workspaceId || chosen?.id || null

const stepText = ({description, reason}: NextStep): string => description || reason

/** What a step becomes. On the Today screen stands only what is planned for the day. */
export const toNewTask = (
  step: NextStep,
  chosen: Workspace | undefined,
  target: StepTarget,
  today: Date,
): Partial<Task> => ({
  title: step.title,
  description: stepText(step),
  workspaceId: projectIdOf(step, chosen),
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

/** The step as the shared task row shows it. */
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

/** A chip adds its wish to what was typed, once. */
export const appendToUserContextOnce = (text: string, wish: string): string =>
  text.includes(wish) ? text : appendToUserContext(text, wish)
