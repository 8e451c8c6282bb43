import type {Task, Workspace} from '../types'

export interface WorkspaceReference {
  workspaceId?: string | null
  workspace?: Pick<Workspace, 'id'> | null
}

/** Returns the record's workspace ID. Some records contain only a copy of the workspace. */
export const workspaceIdOf = (record: WorkspaceReference | null | undefined): string | null =>
  record?.workspaceId ?? record?.workspace?.id ?? null

/**
 * Returns the subtasks of a task that moves to another workspace. The service moves them, too, except those
 * that were in a different workspace.
 */
export const moveSubtasks = (
  {subtasks = []}: Task,
  from: string | null,
  to: Pick<Task, 'workspaceId' | 'workspace'>,
): Task[] =>
  subtasks.map(subtask =>
    workspaceIdOf(subtask) === from
      ? {...subtask, ...to, subtasks: moveSubtasks(subtask, from, to)}
      : subtask,
  )

export const changesWorkspace = (change: WorkspaceReference): boolean =>
  change.workspaceId !== undefined || change.workspace !== undefined

/**
 * Returns the record's current workspace from the store. The record's own copy can be outdated, so it is only
 * the fallback.
 */
export function findRecordWorkspace<Project extends Pick<Workspace, 'id'>>(
  record: {workspaceId?: string | null; workspace?: Project | null},
  projects: readonly Project[],
): Project | null {
  const projectId = workspaceIdOf(record)
  return projects.find(({id}) => id === projectId) ?? record.workspace ?? null
}
