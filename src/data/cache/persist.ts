import type {KeyValueStore} from '@/platform/types'
import {isObject} from '../model/changes'
import {canonicalizeNoteCollection, recordsIn} from '../model/lists'
import {discardLegacySharedNoteContentOutboxItems} from '../model/noteProtection'
import {buildLocalTodayOverview} from '../model/overview'
import {COLLECTIONS} from '../model/records'
import {canonicalizeTaskHierarchy} from '../model/taskTree'
import {applyOutboxToEntities} from '../outbox/project'
import {releaseObsoleteOutboxConflicts} from '../outbox/queue'
import {normalizeTaskRecurrenceMetadata} from '../recurrence/rules'
import {
  filterLocallyDeletedEventSeries,
  filterLocallyDeletedTaskSeries,
  normalizeLocalSeriesTombstones,
} from '../recurrence/tombstones'
import type {StoreCore, StoreState} from '../store/core'
import type {CalendarEvent, Note, OutboxItem, Task, Workspace} from '../types'
import {migratePersistedUuidEntities} from './migrate'

const KEY_PREFIX = 'tandeo.mobile.local_first.v1'

export const getAccountCacheKey = (userId: string | null) => `${KEY_PREFIX}:${userId || 'current'}`
/** Where a document that could not be read waits for someone who can. */
export const getUnreadableCacheKey = (userId: string | null) =>
  `${getAccountCacheKey(userId)}:unreadable`

const PERSISTED = [
  'tasks',
  'notes',
  'events',
  'workspaces',
  'outbox',
  'cursor',
  'localSeriesTombstones',
] as const satisfies readonly (keyof StoreState)[]

/** What an account keeps on the device between two starts of the app. */
export type PersistedStoreState = Pick<StoreState, (typeof PERSISTED)[number]>

export interface AccountCache {
  /** Resolves when everything that the store holds now is on the device, or couldn't be written. */
  whenSaved: () => Promise<void>
  resetAccountData: () => Promise<void>
  resumeAccountDataSync: () => void
}

/** One operation on the document at a time; of writes that wait, only the newest is carried out. */
export function createWriteChain() {
  let last: Promise<unknown> = Promise.resolve()
  let waiting: Promise<void> | null = null

  const add = <Result>(job: () => Promise<Result>): Promise<Result> => {
    // A write asked for from here on belongs behind this job.
    waiting = null
    const result = last.then(job)
    last = result.catch(() => undefined)
    return result
  }
  return {
    add,
    /** `write` reads what it writes when its turn comes, so one write serves all who wait for it. */
    write(write: () => Promise<void>): Promise<void> {
      if (waiting) return waiting
      const own: Promise<void> = add(() => {
        if (waiting === own) waiting = null
        return write()
      }).catch(() => undefined)
      waiting = own
      return own
    },
  }
}

const isOutboxItem = (value: unknown): value is OutboxItem =>
  isObject(value) &&
  ['id', 'kind', 'operation', 'localId'].every(field => typeof value[field] === 'string') &&
  (value.payload === undefined || isObject(value.payload)) &&
  typeof value.attempts === 'number'

export function createAccountCache(core: StoreCore): AccountCache {
  const storage: KeyValueStore = core.deps.storage
  const key = getAccountCacheKey(core.userId)
  const chain = createWriteChain()
  /** The document that the store's state belongs to; null while there is none. */
  let loadedKey: string | null = null
  /** Raw text that has to be set aside before the first write replaces it. */
  let unreadable: string | null = null
  /** The store's revision that the document holds. */
  let written = -1

  function apply(text: string) {
    const stored = JSON.parse(text) as unknown
    if (!isObject(stored)) throw new Error('The account cache is not a record')
    const now = core.nowIso()
    const tombstones = normalizeLocalSeriesTombstones(stored.localSeriesTombstones)
    const queued = recordsIn(stored.outbox).filter(isOutboxItem)
    // The queue comes first: whatever is wrong with the records, unsent changes stay.
    core.update({localSeriesTombstones: tombstones, outbox: queued})

    const migrated = migratePersistedUuidEntities(
      {
        tasks: recordsIn<Task>(stored.tasks),
        events: recordsIn<CalendarEvent>(stored.events),
        notes: recordsIn<Note>(stored.notes),
        outbox: queued,
      },
      now,
      {createUuid: core.createUuid, random: core.deps.random},
    )
    const outbox = releaseObsoleteOutboxConflicts(
      discardLegacySharedNoteContentOutboxItems(migrated.notes, migrated.outbox),
    )
    const tasks = canonicalizeTaskHierarchy(
      filterLocallyDeletedTaskSeries(
        applyOutboxToEntities(
          'task',
          migrated.tasks.map(normalizeTaskRecurrenceMetadata),
          outbox,
          now,
        ),
        tombstones,
      ),
    )
    const events = filterLocallyDeletedEventSeries(
      applyOutboxToEntities('event', migrated.events, outbox, now),
      tombstones,
    )
    core.update({
      tasks,
      events,
      notes: canonicalizeNoteCollection(applyOutboxToEntities('note', migrated.notes, outbox, now)),
      workspaces: applyOutboxToEntities(
        'workspace',
        recordsIn<Workspace>(stored.workspaces),
        outbox,
        now,
      ),
      cursor: typeof stored.cursor === 'string' ? stored.cursor : null,
      outbox,
      todayOverview: buildLocalTodayOverview(tasks, events, new Date(core.now())),
    })
  }

  async function load() {
    core.advanceGeneration()
    const isCurrent = core.guard()
    loadedKey = null
    core.resetState()
    let text: string | null
    try {
      text = await storage.getItem(key)
    } catch {
      // What can't be read now may be readable at the next start, so nothing is written over it.
      if (isCurrent()) core.update({isHydrated: true})
      return
    }
    if (!isCurrent()) return
    let isLoaded = false
    if (text !== null) {
      try {
        apply(text)
        isLoaded = true
      } catch {
        unreadable = text
      }
    }
    loadedKey = key
    core.update({isHydrated: true, ...(isLoaded && {isLoading: false})})
  }

  async function setAside() {
    if (unreadable === null) return
    await storage.setItem(getUnreadableCacheKey(core.userId), unreadable)
    unreadable = null
  }

  const canWrite = () =>
    core.get().isHydrated && core.session().isAuthenticated && loadedKey === key

  /** A record whose delete can be undone stands in no list, yet it is there should the app end now. */
  function withPendingDelete(state: StoreState): StoreState {
    const {kind, record} = state.pendingDelete ?? {}
    if (!kind || !record) return state
    const list = COLLECTIONS[kind]
    return {...state, [list]: [...state[list], core.ids.resolveIn(record)]}
  }

  function save(): Promise<void> {
    if (!canWrite()) return Promise.resolve()
    return chain.write(async () => {
      const revision = core.revision()
      if (loadedKey !== key || written === revision) return
      await setAside()
      const state = withPendingDelete(core.get())
      const document: PersistedStoreState = {
        ...(Object.fromEntries(
          PERSISTED.map(name => [name, state[name]]),
        ) as unknown as PersistedStoreState),
        // What is being deleted or held back stands in no list. Should the app end before that is
        // settled, only a device without a position is sent everything again.
        cursor: state.pendingDelete || core.modules.snapshots.isHoldingBack() ? null : state.cursor,
      }
      await storage.setItem(key, JSON.stringify(document))
      written = revision
    })
  }

  core.watch(
    () => [canWrite(), core.revision()],
    () => void save(),
  )
  core.watch(
    () => [],
    () => void load(),
  )
  // The last change may be younger than the last write.
  core.onStop(() => void save())

  return {
    whenSaved: save,
    async resetAccountData() {
      core.advanceGeneration()
      loadedKey = null
      unreadable = null
      core.resetState()
      await chain.add(async () => {
        await storage.removeItem(getUnreadableCacheKey(core.userId))
        await storage.removeItem(key)
        written = -1
      })
    },
    resumeAccountDataSync() {
      core.advanceGeneration()
      loadedKey = key
      core.update({isHydrated: true})
    },
  }
}
