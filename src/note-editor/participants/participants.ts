/*
 * Filters the current user out of a note's people, for the header and for cards; both lists are
 * empty while the current user is unknown.
 */
import type {Note, NoteCollaborator} from '@/data/types'
import type {ShareMember} from '../sharing/shareAccess'

type UserId = string | null | undefined

/** Returns the other users with access, without duplicates. */
export function noteHeaderParticipants(
  members: readonly ShareMember[],
  currentUserId: UserId,
): ShareMember[] {
  if (!currentUserId) return []
  // Starting with the current user lets one lookup exclude both them and duplicates.
  const taken = new Set([currentUserId])
  return members.filter(({userId}) => {
    if (!userId || taken.has(userId)) return false
    taken.add(userId)
    return true
  })
}

/**
 * Repeated collaborators stay in the list.
 */
export const noteCardParticipants = (
  note: Pick<Note, 'collaborators'>,
  currentUserId: UserId,
): NoteCollaborator[] =>
  currentUserId ? (note.collaborators ?? []).filter(({userId}) => userId !== currentUserId) : []
