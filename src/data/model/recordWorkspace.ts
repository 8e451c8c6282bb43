import type {Task, Workspace} from '../types'

export interface WorkspaceReference {
  workspaceId?: string | null
  workspace?: Pick<Workspace, 'id'> | null
}

/** The id of the project that a record lies in; some records name it only in the copy they bring. */
export const workspaceIdOf = (record: WorkspaceReference | null | undefined): string | null =>
  record?.workspaceId ?? record?.workspace?.id ?? null

/**
 * What stands below a task that goes into another project, or out of one: the service moves it along, but
 * for what stood elsewhere.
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
 * The project of a record as it is now. The copy that came with the record may have got another name
 * or colour since, and serves only while the project itself isn't on the device.
 */
export function findRecordWorkspace<Project extends Pick<Workspace, 'id'>>(
  record: {workspaceId?: string | null; workspace?: Project | null},
  projects: readonly Project[],
): Project | null {
  const projectId = workspaceIdOf(record)
  return projects.find(({id}) => id === projectId) ?? record.workspace ?? null
}
