import {isRecord} from '@/auth/api/errors'
import {createSerialQueue} from '@/platform/createSerialQueue'
import {keyValueStore} from '@/platform/keyValue'
import {readStored} from '@/platform/readStored'
import type {KeyValueStore} from '@/platform/types'

/**
 * Stores the ID of each task's last help run on this device, so that opening the sheet again
 * resumes the run instead of starting a new one.
 */

const KEY = 'tandeo.mobile.task-help-runs.v1'
const MAX_ENTRIES = 50

/** Run IDs by task ID, latest last. */
type Index = Map<string, string>

async function readIndex(store: KeyValueStore): Promise<Index> {
  const stored = await readStored(store, KEY)
  const entries = isRecord(stored) ? Object.entries(stored) : []
  return new Map(
    entries.filter(
      (entry): entry is [string, string] => typeof entry[1] === 'string' && entry[1].trim() !== '',
    ),
  )
}

async function writeIndex(store: KeyValueStore, index: Index) {
  const latest = [...index].slice(-MAX_ENTRIES)
  try {
    if (latest.length === 0) await store.removeItem(KEY)
    else await store.setItem(KEY, JSON.stringify(Object.fromEntries(latest)))
  } catch {
    // Ignore the error: the service also knows the task's active run.
  }
}

export function createTaskHelpRunIndex(store: KeyValueStore) {
  // Changes run one after the other, because concurrent ones would overwrite each other.
  const runInOrder = createSerialQueue()
  return {
    readTaskHelpRunId: (taskId: string): Promise<string | null> =>
      runInOrder(async () => (await readIndex(store)).get(taskId) ?? null),

    rememberTaskHelpRunId: (taskId: string, runId: string): Promise<void> =>
      runInOrder(async () => {
        const index = await readIndex(store)
        if (index.get(taskId) === runId) return
        index.delete(taskId)
        await writeIndex(store, index.set(taskId, runId))
      }),

    forgetTaskHelpRunId: (taskId: string): Promise<void> =>
      runInOrder(async () => {
        const index = await readIndex(store)
        if (index.delete(taskId)) await writeIndex(store, index)
      }),
  }
}

export type TaskHelpRunIndex = ReturnType<typeof createTaskHelpRunIndex>

export const taskHelpRunIndex = createTaskHelpRunIndex(keyValueStore)
