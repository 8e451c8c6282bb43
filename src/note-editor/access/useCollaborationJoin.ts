import {useEffect, useState, useSyncExternalStore} from 'react'
import {showAlert} from '@/platform/alerts'
import {clipboard} from '@/platform/clipboard'
import {keyValueStore} from '@/platform/keyValue'
import {useLatestCallback} from '@/ui/useLatestCallback'
import {noteEditorCopy} from '../copy'
import type {NoteCopy} from '../kit/messages'
import {unsentEdits} from '../kit/unsentEdits'
import {createCollaborationJoin, type HandOverNeeds, type JoinState} from './collaborationJoin'

interface CollaborationJoinOptions extends Omit<HandOverNeeds, 'storage'> {
  /** Another note or user needs another sheet. */
  noteId: string
  userId: string
  visible: boolean
  /** The user writes alone in a note that others can write in by now. */
  isPending: boolean
  /** The service lets the user only read the note, or not even that. */
  hasLostRights: boolean
}

export interface CollaborationJoin {
  joinState: JoinState
  /** What the user typed before the note was written together, or what the service refused. */
  copy: NoteCopy | null
  join: () => void
  retry: () => void
  copyToClipboard: () => void
  /** Fails when the device can't store it. */
  saveCopy: (copy: NoteCopy) => Promise<void>
  createNoteFromCopy: ReturnType<typeof createCollaborationJoin>['createNoteFromCopy']
  fail: () => void
}

const asText = ({title, text, content}: NoteCopy) =>
  [title, text, JSON.stringify(content)].join('\n\n')

export function useCollaborationJoin(options: CollaborationJoinOptions): CollaborationJoin {
  const {noteId, userId, visible, isPending, hasLostRights, ...needs} = options
  const latest: HandOverNeeds = {
    storage: keyValueStore,
    readPage: useLatestCallback(needs.readPage),
    getTitle: useLatestCallback(needs.getTitle),
    isChanged: useLatestCallback(needs.isChanged),
    onRead: useLatestCallback(needs.onRead),
    onJoin: useLatestCallback(needs.onJoin),
  }
  const [handOver] = useState(() => createCollaborationJoin({noteId, userId}, latest))
  const {joinState, copy} = useSyncExternalStore(handOver.subscribe, handOver.get)

  useEffect(() => void handOver.load(), [handOver])
  useEffect(() => {
    if (!visible || !isPending) return
    void handOver.prepare()
    return handOver.cancel
  }, [handOver, visible, isPending])
  /** What never reached the service can't any more, but it is still the user's. */
  const moveUnsentEditsToCopy = useLatestCallback(async () => {
    await unsentEdits.moveToCopy(userId, noteId, handOver.saveCopy)
    // Unless they were refused before this page could ask.
    await handOver.load()
  })
  useEffect(() => {
    if (!hasLostRights) return
    moveUnsentEditsToCopy().catch((error: unknown) =>
      console.warn('Unsent edits could not be offered', error),
    )
  }, [moveUnsentEditsToCopy, hasLostRights])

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
    join: handOver.join,
    retry: () => void handOver.retry(),
    copyToClipboard: () => void copyToClipboard(),
    saveCopy: handOver.saveCopy,
    async createNoteFromCopy(createNote) {
      // Whoever closes the note at once would leave them behind.
      await moveUnsentEditsToCopy()
      await handOver.createNoteFromCopy(createNote)
    },
    fail: handOver.fail,
  }
}
