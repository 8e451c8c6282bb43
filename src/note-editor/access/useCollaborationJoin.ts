import {useEffect, useState, useSyncExternalStore} from 'react'
import {showAlert} from '@/platform/alerts'
import {clipboard} from '@/platform/clipboard'
import {keyValueStore} from '@/platform/keyValue'
import {useLatestCallback} from '@/ui/useLatestCallback'
import {useLatestFunctions} from '@/ui/useLatestFunctions'
import {noteEditorCopy} from '../copy'
import type {NoteCopy} from '../kit/messages'
import {unsentEdits} from '../kit/unsentEdits'
import {
  createCollaborationJoin,
  type CollaborationJoinCallbacks,
  type JoinState,
} from './collaborationJoin'

interface CollaborationJoinOptions extends Omit<CollaborationJoinCallbacks, 'storage'> {
  /** `noteId` and `userId` must not change while the component is mounted. */
  noteId: string
  userId: string
  visible: boolean
  /** Whether the note is open as private but has been shared in the meantime. */
  isPending: boolean
  /** Whether the user has lost permission to edit or to open the note. */
  hasLostRights: boolean
  /** Whether the user can no longer open the note. */
  isRevoked: boolean
  refreshAccess: () => Promise<unknown>
}

export interface CollaborationJoin {
  joinState: JoinState
  /** Local edits from before the note was shared, or edits that the service refused. */
  copy: NoteCopy | null
  join: () => void
  retry: () => void
  copyToClipboard: () => void
  /** Rejects if the device can't store the copy. */
  saveCopy: (copy: NoteCopy) => Promise<void>
  handleRefusedEdits: () => void
  moveCopyToNewNote: ReturnType<typeof createCollaborationJoin>['moveCopyToNewNote']
}

const asText = ({title, text, content}: NoteCopy) =>
  [title, text, JSON.stringify(content)].join('\n\n')

export function useCollaborationJoin(options: CollaborationJoinOptions): CollaborationJoin {
  const {noteId, userId, visible, isPending, hasLostRights, isRevoked, ...callbacks} = options
  const latestCallbacks = useLatestFunctions(callbacks)
  const [collaborationJoin] = useState(() =>
    createCollaborationJoin({noteId, userId}, {...latestCallbacks, storage: keyValueStore}),
  )
  const {joinState, copy} = useSyncExternalStore(collaborationJoin.subscribe, collaborationJoin.get)

  useEffect(() => void collaborationJoin.load(), [collaborationJoin])
  useEffect(() => {
    if (!visible || !isPending) return
    void collaborationJoin.prepare()
    return collaborationJoin.cancel
  }, [collaborationJoin, visible, isPending])
  /** Saves unsent edits as a copy, because they can't be sent without edit permission. */
  const moveUnsentEditsToCopy = useLatestCallback(async () => {
    await unsentEdits.moveToCopy(userId, noteId, collaborationJoin.saveCopy)
    // The edits may already have been moved to a copy in the background.
    await collaborationJoin.load()
  })
  /**
   * A copy can only be found by opening its note. Without access the edits stay unsent, so that a new note is created
   * from them even if the app is terminated now.
   */
  const offerUnsentEdits = useLatestCallback(async () => {
    try {
      if (!isRevoked) return await moveUnsentEditsToCopy()
      const unsentCopy = await unsentEdits.readCopy(userId, noteId)
      if (unsentCopy) collaborationJoin.showCopy(unsentCopy)
    } catch (error) {
      console.warn('Unsent edits could not be offered', error)
    }
  })
  useEffect(() => {
    if (hasLostRights) void offerUnsentEdits()
  }, [offerUnsentEdits, hasLostRights, isRevoked])

  async function copyToClipboard() {
    if (!copy) return
    try {
      await clipboard.setText(asText(copy))
      showAlert(noteEditorCopy.localChangesCopied)
    } catch {
      showAlert(noteEditorCopy.localChangesCopyFailed)
    }
  }

  return {
    joinState,
    copy,
    join: collaborationJoin.join,
    retry: () => void collaborationJoin.retry(),
    copyToClipboard: () => void copyToClipboard(),
    saveCopy: collaborationJoin.saveCopy,
    handleRefusedEdits: () => void (hasLostRights ? offerUnsentEdits() : callbacks.refreshAccess()),
    async moveCopyToNewNote(createNoteFromCopy) {
      // If the user closes the note immediately, the effect above hasn't moved the edits yet.
      await moveUnsentEditsToCopy()
      await collaborationJoin.moveCopyToNewNote(createNoteFromCopy)
    },
  }
}
