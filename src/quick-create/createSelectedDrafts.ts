import type {DataOperations} from '@/data/context'
import type {CreationStatus, DetectedDraft, DetectedDrafts} from './detectedDrafts'
import {toEventFields, toNoteFields, toTaskFields} from './records'

/** Returns the drafts to create: all events and notes, and the selected tasks. */
export const getSelectedDrafts = ({tasks, events, notes}: DetectedDrafts) => ({
  tasks: tasks.filter(({isSelected}) => isSelected),
  events,
  notes,
})

export type SelectedDrafts = ReturnType<typeof getSelectedDrafts>

export const getDraftCountProperties = ({tasks, events, notes}: SelectedDrafts) => ({
  task_count: tasks.length,
  event_count: events.length,
  note_count: notes.length,
})

export const countSelectedDrafts = ({tasks, events, notes}: SelectedDrafts) =>
  tasks.length + events.length + notes.length

type Writes = Pick<DataOperations, 'createTask' | 'createEvent' | 'createNote'>

/** Creates all drafts in parallel. Returns the errors in the order of the drafts. */
export async function createSelectedDrafts(
  {tasks, events, notes}: SelectedDrafts,
  {createTask, createEvent, createNote}: Writes,
  onStatus: (key: string, status: CreationStatus) => void,
): Promise<unknown[]> {
  const createAll = <Draft>(
    drafts: readonly DetectedDraft<Draft>[],
    create: (draft: Draft) => Promise<unknown>,
  ) =>
    drafts.map(async ({key, draft}) => {
      onStatus(key, 'creating')
      try {
        await create(draft)
        onStatus(key, 'created')
        return []
      } catch (error) {
        onStatus(key, 'error')
        return [error]
      }
    })
  const results = await Promise.all([
    ...createAll(tasks, draft => createTask(toTaskFields(draft))),
    ...createAll(events, draft => createEvent(toEventFields(draft))),
    ...createAll(notes, draft => createNote(toNoteFields(draft))),
  ])
  return results.flat()
}
