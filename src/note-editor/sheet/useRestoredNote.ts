import {use, useEffect, useEffectEvent, useState} from 'react'
import {useAuth} from '@/auth/AuthProvider'
import {DataContext, findRecord} from '@/data/context'
import {isSharedNote} from '@/data/model/noteProtection'
import type {Note} from '@/data/types'
import {isDraftNoteId} from '../draftNote'
import {unsentEdits} from '../kit/unsentEdits'
import type {NoteEditorSheetProps} from '../sheetProps'
import {unsavedTypingStore, flushUnsavedTyping} from './unsavedTypingStore'

export interface OpenedNote {
  note: Note
  /** Whether the device has unsent edits of this shared note. Only the shared editor page can show them. */
  hasUnsentEdits?: boolean
}

/** Continues a new note with the draft that was persisted before the app was terminated. */
async function restoreDraft(note: Note, userId: string): Promise<Note> {
  const kept = await unsavedTypingStore.read('draft', userId)
  if (!kept) return note
  const {title = '', text = '', content = note.content, pinned} = kept
  return {...note, title, text, content, pinned}
}

/** Returns the note with restored edits, or null while they are being read from the device. */
export function useRestoredNote({
  note,
  updateNote,
}: Pick<NoteEditorSheetProps, 'note' | 'updateNote'>): OpenedNote | null {
  const userId = useAuth().user?.id ?? ''
  const store = use(DataContext)
  const [opened, setOpened] = useState<OpenedNote | null>(null)
  const restore = useEffectEvent(async (): Promise<OpenedNote> => {
    try {
      if (isDraftNoteId(note.id)) return {note: await restoreDraft(note, userId)}
      await flushUnsavedTyping(userId, updateNote)
    } catch (error) {
      console.warn('Earlier typing could not be restored', error)
    }
    const stored = store && findRecord(store.get(), 'note', note.id)
    const hasUnsentEdits =
      isSharedNote(stored ?? note) &&
      note.id in (await unsentEdits.readAll(userId).catch(() => ({})))
    return {note: stored ?? note, hasUnsentEdits}
  })
  useEffect(() => {
    let isCurrent = true
    void restore().then(next => {
      if (isCurrent) setOpened(next)
    })
    return () => void (isCurrent = false)
  }, [])
  return opened
}
