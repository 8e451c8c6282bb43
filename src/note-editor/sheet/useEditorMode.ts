import {useState} from 'react'
import type {NoteAccessMode} from '../access/noteAccessSession'
import type {useNoteAccessSession} from '../access/useNoteAccessSession'

interface EditedNoteInfo {
  isDraft: boolean
  isOwner: boolean
  knownShared: boolean
  /**
   * Whether the device has unsent edits of this shared note. They are shown even while offline, when permissions are
   * unknown.
   */
  hasUnsentEdits: boolean
}

/** Returns whether the note is edited privately or live with others, and whether it is editable now. */
export function useEditorMode(
  access: ReturnType<typeof useNoteAccessSession>,
  {isDraft, isOwner, knownShared, hasUnsentEdits}: EditedNoteInfo,
) {
  const [mode, setMode] = useState<NoteAccessMode>(() => {
    if (isDraft) return 'personal'
    return knownShared ? 'shared' : isOwner ? 'personal' : 'checking'
  })
  if (mode === 'checking' && access.mode !== 'checking') setMode(access.mode)

  /** The note was shared while it is open as private. Local edits are saved as a copy before it switches. */
  const isJoinPending = mode === 'personal' && access.mode === 'shared'
  const canEdit = access.canEdit && mode !== 'checking' && !isJoinPending

  // The shared page stays open after a failed access check and after the user has lost a permission, because only the
  // page has the last edits.
  const [isLive, setLive] = useState(knownShared && hasUnsentEdits)
  if (mode === 'shared' && canEdit && !isLive) setLive(true)
  return {
    isJoinPending,
    canEdit,
    isLive,
    /** Whether the user may no longer edit or open the shared note. */
    hasLostRights:
      mode === 'shared' && (access.state.status === 'revoked' || access.role === 'viewer'),
    join: () => setMode('shared'),
  }
}
