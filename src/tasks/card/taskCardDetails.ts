import type {TaskRun} from '@/data/model/aiTypes'
import type {AiAgent, Task, UserSummary, Workspace, WorkspaceMember} from '@/data/types'
import {formatRelativeDay, safeDate} from '@/i18n/dates'
import {formatDuration} from '@/i18n/durations'
import {getListedAssigneeId, getTaskAssigneePeopleMembers} from '@/people/taskAssignee'
import {getTaskRecurrenceLabel, getTaskReminderCardLabel, getTaskSubtaskCount} from '../cardLabels'
import {tasksScreenCopy} from '../copy'
import {getDayText} from '../dateTexts'

/** Functions that derive a row's texts and states from its task. */

/** Returns whether the date shown in the row has a time of day. */
export const hasCardTime = (task: Task): boolean =>
  !!(safeDate(task.scheduledAt)
    ? task.scheduledHasTime
    : safeDate(task.deadline) && task.deadlineHasTime)

const NEAR_DAYS = {keys: ['today', 'tomorrow']} as const

export const getCardDayLabel = (date: Date, now: number): string =>
  formatRelativeDay(date, {...NEAR_DAYS, now: new Date(now)}) ?? getDayText(date)

const getDurationLabel = (duration: number) =>
  formatDuration(duration, {
    minutes: tasksScreenCopy.durationMinutes,
    hours: tasksScreenCopy.durationHours,
    hoursMinutes: tasksScreenCopy.durationHoursMinutes,
  })

export interface CardMetaItem {
  kind: 'duration' | 'reminder' | 'repeat' | 'subtasks'
  text: string
}

export function getCardMeta(task: Task, now: number): CardMetaItem[] {
  const duration = task.durationMinutes ?? 0
  const subtasks = task.isVirtual ? 0 : getTaskSubtaskCount(task)
  const items = [
    {kind: 'duration', text: duration > 0 ? getDurationLabel(duration) : undefined},
    {kind: 'reminder', text: getTaskReminderCardLabel(task.reminders, now)},
    {kind: 'repeat', text: getTaskRecurrenceLabel(task)},
    {kind: 'subtasks', text: subtasks > 0 ? String(subtasks) : undefined},
  ] as const
  return items.flatMap(({kind, text}) => (text === undefined ? [] : {kind, text}))
}

// Assignee

export const getAssigneeId = (task: Task, project: Workspace | null): string | null =>
  getListedAssigneeId(task.assigneeId || task.assignee?.id || null, project)

export const getAssignee = (task: Task, members: readonly WorkspaceMember[]): UserSummary | null =>
  task.assignee ?? members.find(({userId}) => userId === task.assigneeId)?.user ?? null

export const getAssigneeAgentId = (task: Task): string | null =>
  task.assigneeAgentId || task.assigneeAgent?.id || null

/** Returns false for a person if the project has nobody else to assign. */
export const isAssigneeShown = (
  task: Task,
  project: Workspace | null,
  currentUserId: string | undefined,
): boolean =>
  getAssigneeAgentId(task) !== null ||
  (getAssigneeId(task, project) !== null &&
    getTaskAssigneePeopleMembers(project?.members ?? [], currentUserId).length > 0)

interface KnownAgents {
  aiAgents: readonly AiAgent[]
  aiAgentsByWorkspace: Readonly<Record<string, readonly AiAgent[]>>
}

/** Finds an agent among those of the account, or else of the workspace. */
export function findAgent(
  {aiAgents, aiAgentsByWorkspace}: KnownAgents,
  workspaceId: string | null,
  agentId: string | null,
): AiAgent | undefined {
  if (agentId === null) return undefined
  const hasAgentId = ({id}: AiAgent) => id === agentId
  return (
    aiAgents.find(hasAgentId) ??
    (workspaceId === null ? undefined : aiAgentsByWorkspace[workspaceId]?.find(hasAgentId))
  )
}

// An agent's run

export const getCardRunId = (task: Task): string | null =>
  task.currentTaskRunId || task.agentRunId || task.agentRun?.id || null

/** Builds a run from the summary in the task, for use until the run is loaded. */
export function getFallbackTaskRun(task: Task): TaskRun | null {
  const {agentRun} = task
  const noteId = task.noteId ?? null
  return agentRun
    ? {
        id: agentRun.id,
        taskId: task.id,
        agentId: getAssigneeAgentId(task) ?? '',
        status: agentRun.status,
        sequence: agentRun.sequence,
        publicMessage: agentRun.publicMessage ?? null,
        requiresInput: agentRun.requiresInput ?? false,
        cancelRequested: agentRun.cancelRequested === true,
        cancelReason: null,
        inputRequestId: null,
        inputRequest: null,
        noteId,
        resultEntityId: noteId,
        resultEntityType: noteId === null ? null : 'NOTE',
        resultUrl: null,
      }
    : null
}

/** Returns false for runs that the user cancelled. */
export const isRunShown = ({status, cancelReason}: TaskRun): boolean =>
  status.toUpperCase() !== 'CANCELLED' || (!!cancelReason && cancelReason !== 'USER_CANCELLED')
