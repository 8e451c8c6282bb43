import {findFirstText} from '@/data/replyFields'
import type {Workspace} from '@/data/types'
import {toDate} from '@/i18n/dates'
import {type ActivityItem, getDisplayName} from './api'
import {activityCopy} from './copy'

/** "phase" stands for projects. */
export type ActivityKind = 'task' | 'event' | 'note' | 'phase'
export type ActivityFilter = 'all' | ActivityKind

export interface ActivityEntry {
  id: string
  kind: ActivityKind
  /** Whether the entry is included in the counts of the summary. */
  isCounted: boolean
  occurredAt: Date
  /** Who did what, for example “Anna created a task”. */
  title: string
  /** Title of the task, event, note or project. */
  subtitle: string
  context: string
  contextChip: {label: string; color: string; background: string} | null
}

const kinds: Partial<Record<string, ActivityKind>> = {
  task: 'task',
  onboardingStep: 'task',
  event: 'event',
  note: 'note',
  callRecording: 'note',
  workspace: 'phase',
}

type ActionKey = keyof typeof activityCopy.actions
const counted = true

/** Actions that the feed shows for each kind. Other entries of the service's log are ignored. */
const actions: Record<ActivityKind, Partial<Record<string, {label: ActionKey; counted?: true}>>> = {
  task: {
    'task.created': {label: 'taskCreated'},
    'task.completed': {label: 'taskCompleted', counted},
    'task.reopened': {label: 'taskReopened'},
    'task.assigned': {label: 'taskAssigned'},
    'task.deadline_changed': {label: 'taskDeadlineChanged'},
    'task.deleted': {label: 'taskDeleted'},
    'onboardingStep.completed': {label: 'onboardingStepCompleted'},
  },
  event: {
    'event.created': {label: 'eventCreated', counted},
    'event.updated': {label: 'eventUpdated'},
    'event.deleted': {label: 'eventDeleted'},
  },
  note: {
    'note.created': {label: 'noteCreated', counted},
    'note.updated': {label: 'noteUpdated'},
    'note.moved': {label: 'noteMoved'},
    'note.pinned': {label: 'notePinned'},
    'note.deleted': {label: 'noteDeleted'},
    'callRecording.created': {label: 'callRecorded', counted},
    'callRecording.updated': {label: 'callUpdated'},
  },
  phase: {'workspace.updated': {label: 'workspaceUpdated', counted}},
}

const CHIP_COLOR = '#8C7863'
const CHIP_BACKGROUND = '#F7F3EC'

export interface ActivityContext {
  user: {id: string} | null
  workspaces: readonly Workspace[]
  /** Names by user ID, for people who aren't in the projects on this device. */
  memberNames: ReadonlyMap<string, string>
}

/** Returns a person's name, or undefined if it is unknown on this device. */
export function getActorName(
  userId: string,
  {user, workspaces, memberNames}: ActivityContext,
): string | undefined {
  const known = (user?.id === userId && getDisplayName({...user})) || memberNames.get(userId)
  if (known) return known
  const member = workspaces
    .flatMap(({members}) => members ?? [])
    .find(candidate => candidate.userId === userId)
  return member && (getDisplayName({...member.user}) ?? member.userId)
}

function buildEntry(
  item: ActivityItem,
  activityContext: ActivityContext,
): ActivityEntry | undefined {
  const {actorUserId, eventType, payload, workspaceId} = item
  const kind = kinds[item.entityType]
  const action = kind && actions[kind][eventType]
  const occurredAt = toDate(item.createdAt)
  if (!action || !occurredAt) return undefined
  const workspace = activityContext.workspaces.find(({id}) => id === workspaceId)
  const project = item.workspaceName ?? workspace?.name?.trim()
  return {
    id: `activity:${workspaceId ?? 'personal'}:${item.id}`,
    kind,
    isCounted: action.counted === true,
    occurredAt,
    title: `${getActorName(actorUserId, activityContext) ?? activityCopy.member} ${activityCopy.actions[action.label]}`,
    subtitle: payload.title ?? findFirstText(payload.name) ?? activityCopy.fallbacks[kind],
    context: project ? activityCopy.projectContext(project) : activityCopy.personal,
    contextChip: project
      ? {
          label: project,
          color: workspace?.color ?? CHIP_COLOR,
          background: workspace?.bgColor ?? CHIP_BACKGROUND,
        }
      : null,
  }
}

/** Builds the entries of the feed, newest first. Of duplicate items, the last one is used. */
export function buildActivityEntries(
  items: readonly ActivityItem[],
  activityContext: ActivityContext,
): ActivityEntry[] {
  const entries = new Map<string, ActivityEntry>()
  for (const item of items) {
    const entry = buildEntry(item, activityContext)
    if (entry) entries.set(entry.id, entry)
  }
  return [...entries.values()].toSorted(
    (one, other) => other.occurredAt.getTime() - one.occurredAt.getTime(),
  )
}

export function countActivity(entries: readonly ActivityEntry[]): Record<ActivityKind, number> {
  const counts = {task: 0, event: 0, note: 0, phase: 0}
  for (const {kind, isCounted} of entries) if (isCounted) counts[kind] += 1
  return counts
}
