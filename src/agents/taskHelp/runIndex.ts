import {isRecord} from '@/auth/api/errors'
import {createSerialQueue} from '@/platform/createSerialQueue'
import {keyValueStore} from '@/platform/keyValue'
import {readStored} from '@/platform/readStored'
import type {KeyValueStore} from '@/platform/types'

/**
 * Remembers the last help with each task on this device, so that a sheet that opens later goes on with it
 * in place of starting anew.
 */

const KEY = 'tandeo.mobile.task-help-runs.v1'
const MOST_ENTRIES = 50

/** Run ids by task, the latest last. */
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
  const latest = [...index].slice(-MOST_ENTRIES)
  try {
    if (latest.length === 0) await store.removeItem(KEY)
    else await store.setItem(KEY, JSON.stringify(Object.fromEntries(latest)))
  } catch {
    // Without the entry the service still knows the run.
  }
}

export function createTaskHelpRunIndex(store: KeyValueStore) {
  // Two at once would each write what it had read before the other.
  const inTurn = createSerialQueue()
  return {
    readTaskHelpRunId: (taskId: string): Promise<string | null> =>
      inTurn(async () => (await readIndex(store)).get(taskId) ?? null),

    rememberTaskHelpRunId: (taskId: string, runId: string): Promise<void> =>
      inTurn(async () => {
        const index = await readIndex(store)
        if (index.get(taskId) === runId) return
        index.delete(taskId)
        await writeIndex(store, index.set(taskId, runId))
      }),

    forgetTaskHelpRunId: (taskId: string): Promise<void> =>
      inTurn(async () => {
        const index = await readIndex(store)
        if (index.delete(taskId)) await writeIndex(store, index)
      }),
  }
}

export type TaskHelpRunIndex = ReturnType<typeof createTaskHelpRunIndex>

export const taskHelpRunIndex = createTaskHelpRunIndex(keyValueStore)
