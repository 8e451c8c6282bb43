import type {ApiFetch} from '@/auth/types'
import type {Note, Task} from '@/data/types'
import {createStore} from '@/platform/createStore'
import type {Clock} from '@/platform/types'
import {noteAiCopy} from '../copy'
import {
  buildTaskDraftsFromPayload,
  type NoteAITaskDraft,
  setDraftDate,
  taskFieldsOf,
} from './drafts'

/** The tasks that AI finds in a note, until the chosen ones are created. */

const CLOSE_AFTER_MS = 1600

interface ExtractionState {
  isExtracting: boolean
  isCreating: boolean
  drafts: readonly NoteAITaskDraft[]
  selectedIds: ReadonlySet<string>
  /** What has come of the drafts so far; `created` counts all that were created from this list. */
  outcome: {kind: 'partial' | 'complete'; created: number} | null
  message: string
}

interface ExtractionNeeds {
  clock: Clock
  apiFetch: ApiFetch
  getNote: () => Pick<Note, 'id' | 'workspaceId' | 'workspace'>
  sendNote: () => Promise<unknown>
  createTask: (task: Partial<Task>) => Promise<unknown>
  /** Closes the sheet some time after all was created. */
  close: () => void
}

export function createTaskExtraction({clock, apiFetch, ...needs}: ExtractionNeeds) {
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

  /** A later extraction has drafts of its own. */
  let run = 0
  let timer: unknown
  const cancelClosing = () => clock.clearTimeout(timer)

  async function extract() {
    const number = ++run
    cancelClosing()
    change({isExtracting: true, outcome: null, message: ''})
    const note = needs.getNote()
    try {
      await needs.sendNote()
      const path = `/tandeo/notes/${encodeURIComponent(note.id)}/extract-tasks`
      const drafts = buildTaskDraftsFromPayload(await apiFetch(path, {method: 'POST'}), note)
      if (number !== run) return
      setDrafts(
        drafts,
        drafts.map(({id}) => id),
      )
      if (drafts.length === 0) change({message: noteAiCopy.noTasksFound})
    } catch (error) {
      if (number !== run) return
      console.warn('No tasks could be extracted', error)
      setDrafts([], [])
      change({message: noteAiCopy.extractFailed})
    }
    change({isExtracting: false})
  }

  async function createSelected() {
    const {selectedIds, isCreating, outcome, drafts} = get()
    const chosen = drafts.filter(({id}) => selectedIds.has(id))
    if (isCreating || chosen.length === 0) return
    const number = run
    change({isCreating: true, message: ''})
    const results = await Promise.allSettled(
      chosen.map(async draft => needs.createTask(taskFieldsOf(draft))),
    )
    change({isCreating: false})
    if (number !== run) return

    const failed = new Set<NoteAITaskDraft>()
    results.forEach((result, place) => {
      if (result.status === 'fulfilled') return
      console.warn('A task from the note could not be created', result.reason)
      failed.add(chosen[place]!)
    })
    const created = (outcome?.created ?? 0) + chosen.length - failed.size
    if (failed.size === 0) {
      setDrafts([], [])
      change({outcome: {kind: 'complete', created}})
      timer = clock.setTimeout(needs.close, CLOSE_AFTER_MS)
    } else if (created === 0) {
      change({message: noteAiCopy.tasksCreationFailed(failed.size)})
    } else {
      const left = drafts.filter(draft => !chosen.includes(draft) || failed.has(draft))
      setDrafts(
        left,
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
