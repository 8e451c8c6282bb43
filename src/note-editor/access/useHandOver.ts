import {useEffect, useState, useSyncExternalStore} from 'react'
import {showAlert} from '@/platform/alerts'
import {clipboard} from '@/platform/clipboard'
import {keyValueStore} from '@/platform/keyValue'
import {useLatestCallback} from '@/ui/useLatestCallback'
import {noteEditorCopy} from '../copy'
import type {NoteCopy} from '../kit/messages'
import {unsentEdits} from '../kit/unsentEdits'
import {createHandOver, type HandOverNeeds, type JoinState} from './handOver'

interface HandOverOptions extends Omit<HandOverNeeds, 'storage'> {
  /** Another note or user needs another sheet. */
  noteId: string
  userId: string
  visible: boolean
  /** The user writes alone in a note that others can write in by now. */
  isPending: boolean
  /** The service lets the user only read the note, or not even that. */
  hasLostRights: boolean
}

export interface HandOver {
  joinState: JoinState
  /** What the user typed before the note was written together, or what the service refused. */
  copy: NoteCopy | null
  join: () => void
  retry: () => void
  copyToClipboard: () => void
  /** Fails when the device can't store it. */
  keep: (copy: NoteCopy) => Promise<void>
  moveCopyTo: ReturnType<typeof createHandOver>['moveCopyTo']
  fail: () => void
}

const asText = ({title, text, content}: NoteCopy) =>
  [title, text, JSON.stringify(content)].join('\n\n')

export function useHandOver(options: HandOverOptions): HandOver {
  const {noteId, userId, visible, isPending, hasLostRights, ...needs} = options
  const latest: HandOverNeeds = {
    storage: keyValueStore,
    readPage: useLatestCallback(needs.readPage),
    getTitle: useLatestCallback(needs.getTitle),
    isChanged: useLatestCallback(needs.isChanged),
    onRead: useLatestCallback(needs.onRead),
    onShare: useLatestCallback(needs.onShare),
  }
  const [handOver] = useState(() => createHandOver({noteId, userId}, latest))
  const {joinState, copy} = useSyncExternalStore(handOver.subscribe, handOver.get)

  useEffect(() => void handOver.load(), [handOver])
  useEffect(() => {
    if (!visible || !isPending) return
    void handOver.prepare()
    return handOver.interrupt
  }, [handOver, visible, isPending])
  /** What never reached the service can't any more, but it is still the user's. */
  const takeUnsent = useLatestCallback(async () => {
    await unsentEdits.giveUp(userId, noteId, handOver.keep)
    // Unless they were refused before this page could ask.
    await handOver.load()
  })
  useEffect(() => {
    if (!hasLostRights) return
    takeUnsent().catch((error: unknown) => console.warn('Unsent edits could not be offered', error))
  }, [takeUnsent, hasLostRights])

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
    keep: handOver.keep,
    async moveCopyTo(createNote) {
      // Whoever closes the note at once would leave them behind.
      await takeUnsent()
      await handOver.moveCopyTo(createNote)
    },
    fail: handOver.fail,
  }
}
