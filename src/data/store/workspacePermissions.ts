import {UserFacingError} from '@/auth/api/errors'
import {dataCopy} from '../copy'
import type {Workspace} from '../types'

/** Returns whether the user is only a viewer of the workspace; false for an unknown workspace. */
export function isViewerOf(workspace: Workspace | undefined, userId: string | null): boolean {
  if (!workspace || !userId || workspace.userId === userId) return false
  return workspace.members?.find(member => member.userId === userId)?.role === 'viewer'
}

/** Throws when the user is only a viewer of the workspace. */
export function assertWorkspaceCanEdit(
  workspaces: readonly Workspace[],
  workspaceId: string | null | undefined,
  userId: string | null,
): void {
  const workspace = workspaces.find(({id}) => id === workspaceId)
  if (isViewerOf(workspace, userId)) throw new UserFacingError(dataCopy.auth.viewOnly)
}
