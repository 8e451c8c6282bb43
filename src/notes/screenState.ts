import type {Note} from '@/data/types'
import {createInitialListTools, type ListTools} from '@/ui/listTools/listTools'
import {
  DEFAULT_NOTES_FILTERS,
  type NoteSortOrder,
  type NotesFeedFilters,
  type NotesTab,
} from './feed'

/** State of the Notes tab, which isn't persisted. */
export interface NotesScreenState extends ListTools<NotesFeedFilters, NoteSortOrder> {
  tab: NotesTab
  openNote: Note | null
}

export const initialNotesScreenState: NotesScreenState = {
  ...createInitialListTools('recent', DEFAULT_NOTES_FILTERS),
  tab: 'all',
  openNote: null,
}

type Change = (state: NotesScreenState) => NotesScreenState

export const selectTab =
  (tab: NotesTab): Change =>
  state => ({...state, tab})

export const openNote =
  (note: Note): Change =>
  state => ({...state, panel: null, openNote: note})

/** Ignores a late response if another note is open by now. */
export const updateOpenNote =
  (note: Note): Change =>
  state =>
    state.openNote?.id === note.id ? {...state, openNote: note} : state

/** Closes the note with this ID, or any open note without an ID. */
export const closeNote =
  (noteId?: string): Change =>
  state =>
    noteId === undefined || state.openNote?.id === noteId ? {...state, openNote: null} : state
