import {useState} from 'react'
import type {useNoteAccessSession} from '../access/useNoteAccessSession'

type Mode = 'personal' | 'shared' | 'checking'

interface NoteFacts {
  isDraft: boolean
  isOwner: boolean
  knownShared: boolean
  /** Without a connection nobody can say whether the user may write, but what was written is shown. */
  hasUnsentEdits: boolean
}

/** Whether the note is edited alone or live with others, and whether it may be edited now. */
export function useEditorMode(
  access: ReturnType<typeof useNoteAccessSession>,
  {isDraft, isOwner, knownShared, hasUnsentEdits}: NoteFacts,
) {
  const [mode, setMode] = useState<Mode>(() => {
    if (isDraft) return 'personal'
    return knownShared ? 'shared' : isOwner ? 'personal' : 'checking'
  })
  if (mode === 'checking' && access.mode !== 'checking') setMode(access.mode as Mode)

  /** The note has become shared while it is open here: what was typed is taken care of first. */
  const isJoinPending = mode === 'personal' && access.mode === 'shared'
  const canEdit = access.canEdit && mode !== 'checking' && !isJoinPending

  // A check that fails leaves the shared page where it is. So does a lost note: its last words are only there.
  const [isLive, setLive] = useState(knownShared && hasUnsentEdits)
  const mayWrite = mode === 'shared' && canEdit
  const isViewer = access.role === 'viewer'
  if (mayWrite && !isLive) setLive(true)
  if (isViewer && isLive) setLive(false)
  return {
    mode,
    isJoinPending,
    canEdit,
    isLive: mayWrite || (isLive && !isViewer),
    hasLostRight: access.state.status === 'revoked' || isViewer,
    join: () => setMode('shared'),
  }
}
