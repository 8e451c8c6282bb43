/*
 * Connects the sheets of the Notes tab to the screen model, which decides what is open and handles
 * the results. The editor exists only while a note is opened; the others stay in the tree and are
 * switched by their visible prop. Filters and sorting both depend on the single value state.panel,
 * so they can't be open together.
 */
import {useDataSelector} from '@/data/context'
import {useSaveWithTutorialAction} from '@/onboarding/useCompleteTutorialAction'
import {lazyComponent} from '@/ui/lazyComponent'
import {notesScreenCopy} from './copy'
import {NOTE_SORT_ORDERS, type NoteSortOrder} from './feed'
import type {NotesScreenModel} from './useNotesScreen'

/**
 * The dynamic imports keep the sheets' code out of this module's own imports; the second argument
 * names the export to use.
 */
const NoteEditorSheet = lazyComponent(
  () => import('@/note-editor/NoteEditorSheet'),
  'NoteEditorSheet',
)
const NotesFilterSheet = lazyComponent(() => import('./NotesFilterSheet'), 'NotesFilterSheet')
const NotesSmartSearchSheet = lazyComponent(
  () => import('./NotesSmartSearchSheet'),
  'NotesSmartSearchSheet',
)
const SortSheet = lazyComponent(() => import('@/ui/listTools/SortSheet'), 'SortSheet')

/**
 * Maps sort orders to keys of notesScreenCopy.sort, so 'title_asc' is labelled by sort.titleAsc.
 * With satisfies, a new order without a label fails type checking, while as const keeps the exact
 * keys for the lookup.
 */
const SORT_LABELS = {
  recent: 'recent',
  oldest: 'oldest',
  title_asc: 'titleAsc',
  title_desc: 'titleDesc',
  workspace: 'workspace',
} as const satisfies Record<NoteSortOrder, string>

/** All sheets of the Notes tab. */
export function NotesSheets({model}: {model: NotesScreenModel}) {
  const {state, feed, opened} = model
  // Only creating a note is tied to the tutorial; updating and deleting use the plain data
  // actions.
  const createNote = useSaveWithTutorialAction(
    'note',
    useDataSelector(data => data.createNote),
  )
  const updateNote = useDataSelector(data => data.updateNote)
  const deleteNote = useDataSelector(data => data.deleteNote)
  // Keying the editor by note ID remounts it for another note, so no editor state carries over.
  // The AI search is open for any query but null, and the filter sheet edits draftFilters, not the
  // filters in force.
  return (
    <>
      {opened && (
        <NoteEditorSheet
          key={opened.note.id}
          visible
          note={opened.note}
          workspace={opened.workspace}
          createNote={createNote}
          updateNote={updateNote}
          deleteNote={deleteNote}
          onClose={model.closeNote}
          onNoteUpdated={model.updateOpenNote}
          onDeleted={model.closeDeletedNote}
          onOpenNotesAISearch={model.openAiSearch}
        />
      )}
      <NotesSmartSearchSheet
        visible={state.aiSearchQuery !== null}
        initialQuery={state.aiSearchQuery ?? ''}
        notes={feed.notes}
        workspaces={feed.workspaces}
        onClose={model.closeAiSearch}
        onOpenNote={model.openFoundNote}
      />
      <NotesFilterSheet
        visible={state.panel === 'filters'}
        filters={state.draftFilters}
        workspaces={feed.workspaces}
        onChange={model.draftFilters}
        onApply={model.applyFilters}
        onClose={model.closeFilters}
      />
      <SortSheet
        visible={state.panel === 'sort'}
        title={notesScreenCopy.sorting}
        options={NOTE_SORT_ORDERS.map(value => ({
          value,
          label: notesScreenCopy.sort[SORT_LABELS[value]],
        }))}
        sort={state.sort}
        onChoose={model.chooseSort}
        onClose={model.closeSort}
      />
    </>
  )
}
