import type {Note} from '@/data/types'
import {
  DEFAULT_NOTES_FILTERS,
  type NoteSortOrder,
  type NotesFeedFilters,
  type NotesTab,
} from './feed'

/** Everything that the notes tab remembers while it is mounted, and nothing beyond that. */
export interface NotesScreenState {
  tab: NotesTab
  searchText: string
  /** These three cover one another's place, so only one is open. */
  panel: 'search' | 'filters' | 'sort' | null
  sort: NoteSortOrder
  filters: NotesFeedFilters
  /** What is being chosen in the filter sheet; dropped unless it is applied. */
  draftFilters: NotesFeedFilters
  openNote: Note | null
  /** What the AI search begins with; null while closed. */
  aiSearchQuery: string | null
}

export const initialNotesScreenState: NotesScreenState = {
  tab: 'all',
  searchText: '',
  panel: null,
  sort: 'recent',
  filters: DEFAULT_NOTES_FILTERS,
  draftFilters: DEFAULT_NOTES_FILTERS,
  openNote: null,
  aiSearchQuery: null,
}

type Change = (state: NotesScreenState) => NotesScreenState

export const selectTab =
  (tab: NotesTab): Change =>
  state => ({...state, tab})

export const typeSearch =
  (searchText: string): Change =>
  state => ({...state, searchText})

export const openSearch: Change = state => ({...state, panel: 'search'})

/** A sheet that was opened in the panel's place stays. */
export const closePanel =
  (panel: NonNullable<NotesScreenState['panel']>): Change =>
  state =>
    state.panel === panel ? {...state, panel: null} : state

export const clearSearch: Change = state => closePanel('search')({...state, searchText: ''})

export const openFilters: Change = state => ({
  ...state,
  panel: 'filters',
  draftFilters: state.filters,
})

export const draftFilters =
  (draft: Partial<NotesFeedFilters>): Change =>
  state => ({...state, draftFilters: {...state.draftFilters, ...draft}})

export const applyFilters: Change = state => ({...state, panel: null, filters: state.draftFilters})

export const openSort: Change = state => ({...state, panel: 'sort'})

export const chooseSort =
  (sort: NoteSortOrder): Change =>
  state => ({...state, sort, panel: null})

/** Shows what the search and the filters hid; the tab and the order stay. */
export const resetFilters: Change = state => ({
  ...state,
  searchText: '',
  filters: DEFAULT_NOTES_FILTERS,
})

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

export const openAiSearch =
  (query?: string): Change =>
  state => ({...state, panel: null, aiSearchQuery: query ?? state.searchText})

export const closeAiSearch: Change = state => ({...state, aiSearchQuery: null})
