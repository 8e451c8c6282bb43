/*
 * Turns the detected drafts into stored items: getBatch picks what is approved, and createBatch
 * writes it while reporting a status per draft. A task that isn't ticked stays out of the batch
 * and its counts.
 */
import type {DataOperations} from '@/data/context'
import type {CreationStatus, Detected, DetectedDrafts} from './drafts'
import {toEventFields, toNoteFields, toTaskFields} from './records'

/** What is created together: every event and note, and the tasks that are ticked. */
export const getBatch = ({tasks, events, notes}: DetectedDrafts) => ({
  tasks: tasks.filter(({isSelected}) => isSelected),
  events,
  notes,
})

export type Batch = ReturnType<typeof getBatch>

export const countOf = ({tasks, events, notes}: Batch) => ({
  task_count: tasks.length,
  event_count: events.length,
  note_count: notes.length,
})

export const sizeOf = ({tasks, events, notes}: Batch) => tasks.length + events.length + notes.length

type Writes = Pick<DataOperations, 'createTask' | 'createEvent' | 'createNote'>

/** Creates everything at once; gives the errors in the order of the drafts. */
export async function createBatch(
  {tasks, events, notes}: Batch,
  {createTask, createEvent, createNote}: Writes,
  onStatus: (key: string, status: CreationStatus) => void,
): Promise<unknown[]> {
  const createAll = <Draft>(
    drafts: readonly Detected<Draft>[],
    create: (draft: Draft) => Promise<unknown>,
  ) =>
    drafts.map(async ({key, draft}) => {
      // Runs before the first await, so all drafts are marked as being created before any result
      // arrives.
      onStatus(key, 'creating')
      try {
        await create(draft)
        onStatus(key, 'created')
        return []
      } catch (error) {
        // Caught per draft, so one failure neither stops the others nor rejects the batch.
        onStatus(key, 'error')
        return [error]
      }
    })
  const results = await Promise.all([
    ...createAll(tasks, draft => createTask(toTaskFields(draft))),
    ...createAll(events, draft => createEvent(toEventFields(draft))),
    ...createAll(notes, draft => createNote(toNoteFields(draft))),
  ])
  // With three drafts of which the second fails, [[], [error], []] becomes [error]. An empty
  // result means that everything was created.
  return results.flat()
}
