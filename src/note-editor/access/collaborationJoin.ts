import {isRecord} from '@/auth/api/errors'
import {noteStorageKeys} from '@/data/model/noteStorageKeys'
import {createStore} from '@/platform/createStore'
import {readStored} from '@/platform/readStored'
import type {Note} from '@/data/types'
import type {KeyValueStore} from '@/platform/types'
import type {NoteCopy} from '../kit/messages'
import {copyAsNote} from './copyAsNote'

/**
 * A note that turns out to be shared while its user writes in it alone goes over to the editor for several.
 * What was typed until then is kept as a copy on the device, and the user decides when to connect.
 */

export type JoinState = 'idle' | 'preparing' | 'ready' | 'error'

const isCopy = (value: unknown): value is NoteCopy =>
  isRecord(value) &&
  typeof value.title === 'string' &&
  typeof value.text === 'string' &&
  typeof value.content === 'object' &&
  value.content !== null

export interface HandOverNeeds {
  storage: KeyValueStore
  /** What stands in the page; fails when it takes too long. */
  readPage: () => Promise<Pick<NoteCopy, 'content' | 'text'>>
  /** As the sheet has it. */
  getTitle: () => string
  /** Whether the note differs from what it was when it was opened. */
  isChanged: (written: NoteCopy) => boolean
  /** The page for several begins with this. */
  onRead: (written: NoteCopy) => void
  /** From now on the note is written in the page for several. */
  onJoin: () => void
}

export function createCollaborationJoin(
  {noteId, userId}: {noteId: string; userId: string},
  needs: HandOverNeeds,
) {
  const {storage} = needs
  const key = noteStorageKeys.copy(userId, noteId)
  const state = createStore<{joinState: JoinState; copy: NoteCopy | null}>({
    joinState: 'idle',
    copy: null,
  })
  /** Names the preparation under way; whatever an earlier one brings is dropped. */
  let current: object | null = null

  async function saveCopy({title, text, content}: NoteCopy) {
    const copy = {title, text, content}
    await storage.setItem(key, JSON.stringify(copy))
    state.change({copy})
  }

  /** The sheet closes for the last time: nobody would find the copy with a note that is out of reach. */
  async function createNoteFromCopy(createNote: (note: Partial<Note>) => Promise<unknown>) {
    const {copy} = state.get()
    if (!copy) return
    await createNote(copyAsNote(copy))
    state.change({copy: null})
    await storage.removeItem(key)
  }

  function joinNow() {
    state.change({joinState: 'idle'})
    needs.onJoin()
  }

  async function prepare() {
    if (current || state.get().joinState === 'ready') return
    const preparation = {}
    current = preparation
    state.change({joinState: 'preparing'})
    try {
      const written = {title: needs.getTitle(), ...(await needs.readPage())}
      if (current !== preparation) return
      const isChanged = needs.isChanged(written)
      needs.onRead(written)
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
    /** A copy from an earlier time is offered whenever the note is opened. */
    async load() {
      const copy = await readStored(storage, key)
      if (isCopy(copy) && !state.get().copy) state.change({copy})
    },
    prepare,
    /** The note is out of sight, or its hand-over no longer due. */
    cancel: () => void (current = null),
    retry() {
      current = null
      return prepare()
    },
    join: joinNow,
    saveCopy,
    createNoteFromCopy,
    fail: () => state.change({joinState: 'error'}),
  }
}
