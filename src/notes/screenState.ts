import type {Note} from '@/data/types'
import {createInitialListTools, type ListTools} from '@/ui/listTools/listTools'
import {
  DEFAULT_NOTES_FILTERS,
  type NoteSortOrder,
  type NotesFeedFilters,
  type NotesTab,
} from './feed'

/** Everything that the notes tab remembers while it is mounted, and nothing beyond that. */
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

/** A result that comes late never takes the place of another note. */
export const updateOpenNote =
  (note: Note): Change =>
  state =>
    state.openNote?.id === note.id ? {...state, openNote: note} : state

/** Without an id it closes whichever is open. */
export const closeNote =
  (noteId?: string): Change =>
  state =>
    noteId === undefined || state.openNote?.id === noteId ? {...state, openNote: null} : state
