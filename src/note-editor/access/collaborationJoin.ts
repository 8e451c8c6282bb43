import {isRecord} from '@/auth/api/errors'
import {noteStorageKeys} from '@/data/model/noteStorageKeys'
import {createStore} from '@/platform/createStore'
import {readStored} from '@/platform/readStored'
import type {KeyValueStore} from '@/platform/types'
import type {NoteCopy} from '../kit/messages'

/**
 * Switches an open private note to live collaboration after somebody has shared it. Local edits are first saved as a
 * copy on the device, and the user decides when to join.
 */

export type JoinState = 'idle' | 'preparing' | 'ready' | 'error'

const isCopy = (value: unknown): value is NoteCopy =>
  isRecord(value) &&
  typeof value.title === 'string' &&
  typeof value.text === 'string' &&
  typeof value.content === 'object' &&
  value.content !== null

export interface CollaborationJoinCallbacks {
  storage: KeyValueStore
  /** Reads the title and the editor page's content. Rejects if it takes too long. */
  readNote: () => Promise<NoteCopy>
  /** Whether title or content have changed since the note was opened. */
  isChanged: (written: NoteCopy) => boolean
  /** Called with the content that the shared editor page starts with. */
  onRead: (written: NoteCopy) => void
  /** Called when the note switches to the shared editor page. */
  onJoin: () => void
}

export function createCollaborationJoin(
  {noteId, userId}: {noteId: string; userId: string},
  callbacks: CollaborationJoinCallbacks,
) {
  const {storage} = callbacks
  const key = noteStorageKeys.copy(userId, noteId)
  const state = createStore<{joinState: JoinState; copy: NoteCopy | null}>({
    joinState: 'idle',
    copy: null,
  })
  /** The running call of `prepare`, or null. The results of a cancelled call are ignored. */
  let current: object | null = null

  async function saveCopy({title, text, content}: NoteCopy) {
    const copy = {title, text, content}
    try {
      await storage.setItem(key, JSON.stringify(copy))
    } catch (error) {
      state.change({joinState: 'error'})
      throw error
    }
    state.change({copy})
  }

  /**
   * Creates a new note from the copy. Used when access was lost, because the user can't reopen the original note to
   * find the copy.
   */
  async function moveCopyToNewNote(createNoteFromCopy: (copy: NoteCopy) => Promise<unknown>) {
    const {copy} = state.get()
    if (!copy) return
    await createNoteFromCopy(copy)
    state.change({copy: null})
    await storage.removeItem(key)
  }

  function joinNow() {
    state.change({joinState: 'idle'})
    callbacks.onJoin()
  }

  async function prepare() {
    if (current || state.get().joinState === 'ready') return
    const preparation = {}
    current = preparation
    state.change({joinState: 'preparing'})
    try {
      const written = await callbacks.readNote()
      if (current !== preparation) return
      const isChanged = callbacks.isChanged(written)
      callbacks.onRead(written)
      if (isChanged) await saveCopy(written)
      if (current !== preparation) return
      if (isChanged) state.change({joinState: 'ready'})
      else joinNow()
    } catch (error) {
      if (current !== preparation) return
      console.warn('A note could not be prepared for writing it together', error)
      state.change({joinState: 'error'})
    } finally {
      if (current === preparation) current = null
    }
  }

  return {
    get: state.get,
    subscribe: state.subscribe,
    /** Loads a copy that was saved earlier, so that the user can still copy its text. */
    async load() {
      const copy = await readStored(storage, key)
      if (isCopy(copy) && !state.get().copy) state.change({copy})
    },
    prepare,
    /** Cancels the preparation, because the sheet was closed or the switch is no longer needed. */
    cancel: () => void (current = null),
    retry() {
      current = null
      return prepare()
    },
    join: joinNow,
    saveCopy,
    /** Shows a copy that is stored elsewhere. */
    showCopy: (copy: NoteCopy) => state.change({copy}),
    moveCopyToNewNote,
  }
}
