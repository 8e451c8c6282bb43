import type {ApiFetch} from '@/auth/types'
import type {Note, Task} from '@/data/types'
import {createStore} from '@/platform/createStore'
import type {Clock} from '@/platform/types'
import {noteAiCopy} from '../copy'
import {
  buildTaskDraftsFromPayload,
  type NoteAITaskDraft,
  setDraftDate,
  getDraftTaskFields,
} from './drafts'

/** Extracts tasks from a note with AI, and creates the ones that the user selects. */

const CLOSE_AFTER_MS = 1600

interface ExtractionState {
  isExtracting: boolean
  isCreating: boolean
  drafts: readonly NoteAITaskDraft[]
  selectedIds: ReadonlySet<string>
  /** Result of creating tasks, or null before that. `created` counts all tasks created from these drafts. */
  outcome: {kind: 'partial' | 'complete'; created: number} | null
  message: string
}

interface ExtractionDependencies {
  clock: Clock
  apiFetch: ApiFetch
  getNote: () => Pick<Note, 'id' | 'workspaceId' | 'workspace'>
  sendNote: () => Promise<unknown>
  createTask: (task: Partial<Task>) => Promise<unknown>
  /** Closes the sheet. Called shortly after all tasks were created. */
  close: () => void
}

export function createTaskExtraction({clock, apiFetch, ...dependencies}: ExtractionDependencies) {
  const {get, change, subscribe} = createStore<ExtractionState>({
    isExtracting: false,
    isCreating: false,
    drafts: [],
    selectedIds: new Set(),
    outcome: null,
    message: '',
  })
  const setDrafts = (drafts: readonly NoteAITaskDraft[], selectedIds: Iterable<string>) =>
    change({drafts, selectedIds: new Set(selectedIds)})

  /** Number of the latest extraction. Results of earlier ones are ignored. */
  let latestRun = 0
  let timer: unknown
  const cancelClosing = () => clock.clearTimeout(timer)

  async function extract() {
    const run = ++latestRun
    cancelClosing()
    change({isExtracting: true, outcome: null, message: ''})
    const note = dependencies.getNote()
    try {
      await dependencies.sendNote()
      const path = `/tandeo/notes/${encodeURIComponent(note.id)}/extract-tasks`
      const drafts = buildTaskDraftsFromPayload(await apiFetch(path, {method: 'POST'}), note)
      if (run !== latestRun) return
      setDrafts(
        drafts,
        drafts.map(({id}) => id),
      )
      if (drafts.length === 0) change({message: noteAiCopy.noTasksFound})
    } catch (error) {
      if (run !== latestRun) return
      console.warn('No tasks could be extracted', error)
      setDrafts([], [])
      change({message: noteAiCopy.extractFailed})
    }
    change({isExtracting: false})
  }

  async function createSelected() {
    const {selectedIds, isCreating, outcome, drafts} = get()
    const selected = drafts.filter(({id}) => selectedIds.has(id))
    if (isCreating || selected.length === 0) return
    const run = latestRun
    change({isCreating: true, message: ''})
    const results = await Promise.allSettled(
      selected.map(async draft => dependencies.createTask(getDraftTaskFields(draft))),
    )
    change({isCreating: false})
    if (run !== latestRun) return

    const failed = new Set<NoteAITaskDraft>()
    results.forEach((result, index) => {
      if (result.status === 'fulfilled') return
      console.warn('A task from the note could not be created', result.reason)
      failed.add(selected[index]!)
    })
    const created = (outcome?.created ?? 0) + selected.length - failed.size
    if (failed.size === 0) {
      setDrafts([], [])
      change({outcome: {kind: 'complete', created}})
      timer = clock.setTimeout(dependencies.close, CLOSE_AFTER_MS)
    } else if (created === 0) {
      change({message: noteAiCopy.tasksCreationFailed(failed.size)})
    } else {
      const remaining = drafts.filter(draft => !selected.includes(draft) || failed.has(draft))
      setDrafts(
        remaining,
        [...failed].map(({id}) => id),
      )
      change({
        outcome: {kind: 'partial', created},
        message: noteAiCopy.tasksPartiallyCreated(created, failed.size),
      })
    }
  }

  return {
    get,
    subscribe,
    extract,
    createSelected,
    cancelClosing,
    toggle(id: string) {
      const selectedIds = new Set(get().selectedIds)
      if (!selectedIds.delete(id)) selectedIds.add(id)
      change({selectedIds})
    },
    setDate: (id: string, date: Date, hasTime: boolean) =>
      change({
        drafts: get().drafts.map(draft =>
          draft.id === id ? setDraftDate(draft, date, hasTime) : draft,
        ),
      }),
  }
}
