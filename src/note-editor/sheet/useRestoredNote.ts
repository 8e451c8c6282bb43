import {use, useEffect, useEffectEvent, useState} from 'react'
import {useAuth} from '@/auth/AuthProvider'
import {DataContext, findRecord} from '@/data/context'
import {isSharedNote} from '@/data/model/noteProtection'
import type {Note} from '@/data/types'
import {hasNotePayload} from '../content'
import {isDraftNoteId} from '../draftNote'
import {unsentEdits} from '../kit/unsentEdits'
import {unsavedTypingStore, flushUnsavedTyping} from './unsavedTypingStore'
import type {NoteChange} from './noteAutosaver'

interface Saves {
  updateNote: (change: NoteChange) => Promise<Note>
  createNote?: (note: Partial<Note>) => Promise<Note>
}

export interface OpenedNote {
  note: Note
  /** It comes with typing that was never saved. */
  isRestored: boolean
  /** The device has words for this shared note that the service lacks: only the page for several can show them. */
  hasUnsentEdits?: boolean
}

/** A new note goes on with the draft that was left when the app ended. */
async function restoreDraft(note: Note, userId: string, {createNote}: Saves): Promise<OpenedNote> {
  const kept = await unsavedTypingStore.read('draft', userId)
  if (!kept) return {note, isRestored: false}
  const {title = '', text = '', content = note.content, pinned, workspaceId} = kept
  const draft = {title, text, content, pinned, workspaceId: note.workspaceId ?? workspaceId}
  if (!hasNotePayload(note.title, note.text, note.content)) {
    return {note: {...note, ...draft}, isRestored: true}
  }
  // This one brings a text of its own, so the older one becomes a note.
  await createNote?.(draft)
  return {note, isRestored: false}
}

/** The note as the editor begins with it; null for the moment in which the device is asked. */
export function useRestoredNote(note: Note, saves: Saves): OpenedNote | null {
  const userId = useAuth().user?.id ?? ''
  const store = use(DataContext)
  const [opened, setOpened] = useState<OpenedNote | null>(null)
  const restore = useEffectEvent(async (): Promise<OpenedNote> => {
    try {
      if (isDraftNoteId(note.id)) return await restoreDraft(note, userId, saves)
      await flushUnsavedTyping(userId, saves.updateNote)
    } catch (error) {
      console.warn('Earlier typing could not be restored', error)
    }
    const stored = store && findRecord(store.get(), 'note', note.id)
    const hasUnsentEdits =
      isSharedNote(stored ?? note) &&
      note.id in (await unsentEdits.readAll(userId).catch(() => ({})))
    return {note: stored ?? note, isRestored: false, hasUnsentEdits}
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
