/*
 * Builds the model of the notes screen: one state object, the feed derived from it, the open note
 * and the actions that change them. Actions pass the pure transitions of screenState to `change`,
 * so each works on the latest state even after an await. The feed reads the store, drops archived
 * notes, then filters, sorts and groups the rest by day. The open note is kept in the state as its
 * own copy and is combined with the stored note on render.
 */
import {useEffect, useMemo, useState} from 'react'
import {useAuth} from '@/auth/AuthProvider'
import {useDataSelector} from '@/data/context'
import {mergeOpenNoteSharing} from '@/data/model/noteProtection'
import type {Note, Workspace} from '@/data/types'
import {useOpenRecordFromRoute} from '@/data/useOpenRecordFromRoute'
import {useToday} from '@/i18n/useToday'
import {createDraftNote} from '@/note-editor/draftNote'
import {flushUnsavedTyping} from '@/note-editor/sheet/unsavedTypingStore'
import {createListToolActions, openAfterSearch} from '@/ui/listTools/listTools'
import {useInitialTabLoading} from '@/ui/loaders/useInitialTabLoading'
import {useAfterPaint} from '@/ui/useAfterPaint'
import {
  countActiveNoteFilters,
  countNotesByTab,
  DEFAULT_NOTES_FILTERS,
  filterAndSortFeedNotes,
  groupNotesByDay,
  type NotesTab,
} from './feed'
import {resolveFeedWorkspace} from './noteDisplay'
import * as screen from './screenState'
import {useNoteEdits} from './useNoteEdits'
import {useFetchNote} from './useFetchNote'

interface NotesRoute {
  /** Set by notifications and other screens to open a note. */
  openNoteId: string | string[] | undefined
  /** Removes `openNoteId` from the URL. */
  clear: () => void
}

export type NotesScreenModel = ReturnType<typeof useNotesScreen>

export function useNotesScreen({openNoteId, clear}: NotesRoute) {
  const [state, change] = useState(screen.initialNotesScreenState)
  const listActions = createListToolActions(change, DEFAULT_NOTES_FILTERS)
  const feed = useNotesFeed(state)
  const edits = useNoteEdits()
  const openNote = (note: Note) => change(screen.openNote(note))
  useFlushUnsavedTyping()
  // Looks among all stored notes, archived ones included, because `feed.notes` lacks the archived
  // ones; useFetchNote is the way to read a note from the service.
  useOpenRecordFromRoute({
    id: openNoteId,
    records: feed.storedNotes,
    read: useFetchNote(),
    open: note => {
      // Archived notes aren't listed on this tab.
      if (!note.archivedAt) openNote(note)
    },
    clear,
  })
  return {
    state,
    feed,
    opened: useOpenNote(state.openNote, feed),

    ...listActions,
    selectTab: (tab: NotesTab) => change(screen.selectTab(tab)),
    // Closes the search before opening the note; openAfterSearch decides when the callback runs.
    openFoundNote: (_noteId: string, note: Note) => {
      listActions.closeAiSearch()
      openAfterSearch(() => openNote(note))
    },

    openNote,
    // The draft is opened from the screen state alone; nothing here adds it to the store.
    openNewNote: () => openNote(createDraftNote()),
    closeNote: () => change(screen.closeNote()),
    // Closes only the note with this ID, so a different note opened in the meantime stays open.
    closeDeletedNote: (noteId: string) => change(screen.closeNote(noteId)),
    updateOpenNote: (note: Note) => change(screen.updateOpenNote(note)),

    pinNote: (note: Note) =>
      void edits.togglePinned(note).then(pinned => {
        // A refused pin resolves to null and leaves the open note as it is.
        if (pinned) change(screen.updateOpenNote(pinned))
      }),
    moveNote: async (note: Note, workspace: Workspace | null) => {
      // A rejected move leaves here before the state changes and reaches the caller, which can
      // show the message.
      const moved = await edits.move(note, workspace)
      change(screen.updateOpenNote(moved))
    },
    deleteNote: (note: Note) => {
      edits.remove(note)
      change(screen.closeNote(note.id))
    },
  }
}

/** Saves the text that was unsaved when the app was terminated. */
function useFlushUnsavedTyping() {
  const userId = useAuth().user?.id
  const updateNote = useDataSelector(data => data.updateNote)
  // Runs once a user ID is known, and again if the account or the store's update function changes.
  useEffect(() => {
    // Ignore a failure: it is retried when the next note is opened.
    if (userId) flushUnsavedTyping(userId, updateNote).catch(() => {})
  }, [userId, updateNote])
}

/** The list's notes and the tabs' counts. */
function useNotesFeed(state: screen.NotesScreenState) {
  const storedNotes = useDataSelector(data => data.notes)
  const workspaces = useDataSelector(data => data.workspaces)
  const isStoreLoading = useDataSelector(data => data.isLoading)
  const error = useDataSelector(data => data.error)
  const refreshAll = useDataSelector(data => data.refreshAll)
  const isFirstFrame = useInitialTabLoading()

  // Deferred, so that a selected tab or typed letter is painted before the list updates.
  const shown = useAfterPaint(useFeedView(state))
  // Everything below uses these delayed values, not `state`; mixing the two could pair a new tab
  // with the old list.
  const {tab, filters, searchText, sort} = shown
  const today = useToday()
  // Keeps the same array until the store's notes change, which the two memos below depend on.
  const notes = useMemo(() => storedNotes.filter(note => !note.archivedAt), [storedNotes])
  // Counted before the tab, the filters and the search apply, so typing in the search field
  // doesn't alter the counts.
  const counts = useMemo(() => countNotesByTab(notes), [notes])
  // `today` is a dependency, so the day groups are rebuilt when the date changes.
  const groups = useMemo(() => {
    const query = {workspaces, tab, filters, searchText, sort, today}
    return groupNotesByDay(filterAndSortFeedNotes(notes, query), today)
  }, [notes, workspaces, tab, filters, searchText, sort, today])
  // `isLoading` stays false during a store load if unarchived notes are already there, so a
  // refresh doesn't replace the list.
  return {
    shown,
    storedNotes,
    notes,
    workspaces,
    error,
    refreshAll,
    isLoading: isFirstFrame || (isStoreLoading && notes.length === 0),
    counts,
    groups,
    isNarrowed: countActiveNoteFilters(filters) > 0 || searchText.trim() !== '',
  }
}

/**
 * The state that the list depends on. Memoized, so that opening a sheet doesn't update the list.
 */
function useFeedView({tab, searchText, sort, filters}: screen.NotesScreenState) {
  return useMemo(() => ({tab, searchText, sort, filters}), [tab, searchText, sort, filters])
}

interface Records {
  storedNotes: readonly Note[]
  workspaces: readonly Workspace[]
}

/** Returns the open note with its current collaborators and project. */
function useOpenNote(open: Note | null, {storedNotes, workspaces}: Records) {
  // A note that isn't in the store, such as a new draft, has no match here and is shown just as it
  // was opened.
  const stored = open && storedNotes.find(({id}) => id === open.id)
  const note = useMemo(
    () => (open && stored ? mergeOpenNoteSharing(open, stored) : open),
    [open, stored],
  )
  // Null while no note is open.
  return note && {note, workspace: resolveFeedWorkspace(note, workspaces)}
}
