import type {TaskRun} from '@/data/model/aiTypes'
import type {AiAgent, Task, UserSummary, Workspace, WorkspaceMember} from '@/data/types'
import {formatRelativeDay, safeDate} from '@/i18n/dates'
import {formatDuration} from '@/i18n/durations'
import {getListedAssigneeId, getTaskAssigneePeopleMembers} from '@/people/taskAssignee'
import {getTaskRecurrenceLabel, getTaskReminderCardLabel, getTaskSubtaskCount} from '../cardLabels'
import {tasksScreenCopy} from '../copy'
import {getDayText} from '../dateTexts'

/** What a row reads out of its task. */

/** Whether the date that the row shows has a time of day. */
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

// Who has the task

export const getAssigneeId = (task: Task, project: Workspace | null): string | null =>
  getListedAssigneeId(task.assigneeId || task.assignee?.id || null, project)

export const getAssignee = (task: Task, members: readonly WorkspaceMember[]): UserSummary | null =>
  task.assignee ?? members.find(({userId}) => userId === task.assigneeId)?.user ?? null

export const getAssigneeAgentId = (task: Task): string | null =>
  task.assigneeAgentId || task.assigneeAgent?.id || null

/** The one person of a project isn't named on each of its tasks. */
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

/** Of the account's agents, else of the project's. */
export function findAgent(
  {aiAgents, aiAgentsByWorkspace}: KnownAgents,
  workspaceId: string | null,
  agentId: string | null,
): AiAgent | undefined {
  if (agentId === null) return undefined
  const isIt = ({id}: AiAgent) => id === agentId
  return (
    aiAgents.find(isIt) ??
    (workspaceId === null ? undefined : aiAgentsByWorkspace[workspaceId]?.find(isIt))
  )
}

// An agent's run

export const getCardRunId = (task: Task): string | null =>
  task.currentTaskRunId || task.agentRunId || task.agentRun?.id || null

/** What the task itself knows of its run, until the run has been read. */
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

/** A run that the user called off is no news to them. */
export const isRunShown = ({status, cancelReason}: TaskRun): boolean =>
  status.toUpperCase() !== 'CANCELLED' || (!!cancelReason && cancelReason !== 'USER_CANCELLED')
