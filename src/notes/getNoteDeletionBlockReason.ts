import {workspaceIdOf} from '@/data/model/recordWorkspace'
import type {Note, Workspace} from '@/data/types'
import {notesScreenCopy} from './copy'

/**
 * Returns why the user can't delete a note, or null. Only the owner and members of its project can.
 */
export function getNoteDeletionBlockReason(
  note: Pick<Note, 'userId' | 'collaborators' | 'workspaceId' | 'workspace'>,
  userId: string | undefined,
  workspaces: readonly Pick<Workspace, 'id'>[],
): string | null {
  const isInProject = workspaces.some(({id}) => id === workspaceIdOf(note))
  if (!note.userId || note.userId === userId || isInProject) return null
  const role = note.collaborators?.find(person => person.userId === userId)?.role
  return role === 'viewer' ? notesScreenCopy.readOnly : notesScreenCopy.deletedByOwner
}
