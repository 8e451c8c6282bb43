import {workspaceIdOf} from '@/data/model/recordWorkspace'
import type {Note, Workspace} from '@/data/types'
import {notesScreenCopy} from './copy'

/** A note that others share with the user, past any common project, isn't the user's to delete. */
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
