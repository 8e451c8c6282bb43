import {isRecord} from '@/auth/api/errors'
import {createSerialQueue} from '@/platform/createSerialQueue'
import {dataCopy} from '../copy'
import {filterRecordsWithId} from '../model/lists'
import {persistedDraftsStorageKey} from '../model/persistedDraftsStorageKey'
import {listNoteStorageKeys} from '../model/noteStorageKeys'
import {COLLECTIONS} from '../store/records'
import {coerceRecords} from '../store/coerceRecords'
import {randomCharacters} from '../model/syncState'
import {canonicalizeTaskHierarchy} from '../model/taskTree'
import {applyOutboxToEntities} from '../outbox/applyQueuedChanges'
import {releaseObsoleteOutboxConflicts} from '../outbox/queue'
import {normalizeTaskRecurrenceMetadata} from '../recurrence/rules'
import {
  filterLocallyDeletedEventSeries,
  filterLocallyDeletedTaskSeries,
  normalizeLocalSeriesTombstones,
} from '../recurrence/tombstones'
import type {StoreCore, StoreState} from '../store/core'
import type {CalendarEvent, Note, OutboxItem, Task, Workspace} from '../types'
import {createAccountDocument, type StoredAccount} from './accountDocument'
import {migratePersistedUuidEntities} from './migrate'
import {getStartupCacheKey, serializeStartupCache} from './startupCache'

const KEY_PREFIX = 'tandeo.mobile.local_first.v1'

export const getAccountCacheKey = (userId: string | null) => `${KEY_PREFIX}:${userId || 'current'}`
/** Storage key for an account document that couldn't be parsed. A later app version may be able to read it. */
export const getUnreadableCacheKey = (userId: string | null) =>
  `${getAccountCacheKey(userId)}:unreadable`

/** Delays between retries of a failed write: the storage may be full or busy. */
const RETRY_MS = 1000
const MAX_RETRY_MS = 60_000
const MAX_ATTEMPTS = 3
/** When a change can be neither sent for this long nor saved, the user gets a warning. */
const UNSENT_WARNING_MS = 5000
/** The startup cache is written after this long without other writes. */
const STARTUP_CACHE_DELAY_MS = 1000

const LISTS = [
  'tasks',
  'notes',
  'events',
  'workspaces',
  'outbox',
] as const satisfies readonly (keyof StoreState)[]

export interface AccountCache {
  /** Resolves when the current state has been saved, or saving has failed. */
  save: () => Promise<void>
  /** Like `save`, but retries a failed write. Used before the app or the session ends. */
  saveWithRetries: () => Promise<void>
  /** Resolves when all pending writes are complete. */
  whenWritten: () => Promise<void>
  resetAccountData: () => Promise<void>
  resumeAccountDataSync: () => void
}

interface CacheDependencies {
  /** Returns whether records from the service are held back and so are in no list. */
  hasDeferredRecords: () => boolean
}

/** Runs one operation on the account document at a time. Pending writes are merged into one. */
export function createWriteQueue() {
  const runInOrder = createSerialQueue()
  let pendingWrite: Promise<void> | null = null

  const add = <Result>(job: () => Promise<Result>): Promise<Result> => {
    // A later write must run after this job, so it can't be merged with an earlier one.
    pendingWrite = null
    return runInOrder(job)
  }
  return {
    add,
    /** `write` reads the state when it runs, so one write serves all pending callers. */
    write(write: () => Promise<void>): Promise<void> {
      if (pendingWrite) return pendingWrite
      const queuedWrite: Promise<void> = add(() => {
        if (pendingWrite === queuedWrite) pendingWrite = null
        return write()
      }).catch(() => undefined)
      pendingWrite = queuedWrite
      return queuedWrite
    },
  }
}

const isOutboxItem = (value: unknown): value is OutboxItem =>
  isRecord(value) &&
  ['id', 'kind', 'operation', 'localId'].every(field => typeof value[field] === 'string') &&
  (value.payload === undefined || isRecord(value.payload)) &&
  typeof value.attempts === 'number'

export function createAccountCache(
  core: StoreCore,
  {hasDeferredRecords}: CacheDependencies,
): AccountCache {
  const key = getAccountCacheKey(core.userId)
  const writeQueue = createWriteQueue()
  /** True once the cache has been loaded. Before that, saving would overwrite it with an empty store. */
  let isLoaded = false
  /** The store revision that was last saved. */
  let savedRevision = -1
  /** True when the last write failed. */
  let hasWriteFailed = false
  let retryMs = RETRY_MS
  let cancelRetry = () => {}
  let hasWarned = false
  /** The values from which the saved startup cache was built. */
  let startupCacheSource: unknown[] = []
  /** The day plan from the startup cache, which is kept because the account document doesn't contain it. */
  let startupPlan = core.deps.startupCache?.todayPlan
  let cancelStartupCacheSave = () => {}

  const canWrite = () => isLoaded && core.get().isHydrated && core.session().isAuthenticated

  /** Adds the record with a pending delete, because it must still exist if the app ends now. */
  function withPendingDelete(state: StoreState): StoreState {
    const {kind, record} = state.pendingDelete ?? {}
    if (!kind || !record) return state
    const list = COLLECTIONS[kind]
    return {...state, [list]: [...state[list], core.ids.resolveIn(record)]}
  }

  function read(): StoredAccount | null {
    if (!canWrite()) return null
    const state = withPendingDelete(core.get())
    const {localSeriesTombstones} = state
    // Deferred records aren't saved. Without a cursor the next start fetches everything again, so they aren't
    // lost.
    const isIncomplete = state.pendingDelete || hasDeferredRecords()
    return {
      lists: Object.fromEntries(LISTS.map(name => [name, state[name]])),
      rest: {cursor: isIncomplete ? null : state.cursor, localSeriesTombstones},
    }
  }

  const document = createAccountDocument({
    storage: core.deps.storage,
    key,
    unreadableKey: getUnreadableCacheKey(core.userId),
    read,
    createStamp: () => randomCharacters(12, core.deps.random),
    scheduleTimeout: core.scheduleTimeout,
    runInOrder: writeQueue.add,
    fullWriteMaxLength: core.deps.smallDocument,
  })

  function apply(stored: Record<string, unknown>) {
    const now = core.nowIso()
    const tombstones = normalizeLocalSeriesTombstones(stored.localSeriesTombstones)
    const queued = filterRecordsWithId(stored.outbox).filter(isOutboxItem)
    // The outbox is restored first, so that unsent changes survive an error in the records.
    core.update({localSeriesTombstones: tombstones, outbox: queued})

    const migrated = migratePersistedUuidEntities(
      {
        tasks: coerceRecords<Task>('task', stored.tasks),
        events: coerceRecords<CalendarEvent>('event', stored.events),
        notes: coerceRecords<Note>('note', stored.notes),
        outbox: queued,
      },
      now,
      {createUuid: core.createUuid, random: core.deps.random},
    )
    const outbox = releaseObsoleteOutboxConflicts(migrated.outbox)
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
      notes: applyOutboxToEntities('note', migrated.notes, outbox, now),
      workspaces: applyOutboxToEntities(
        'workspace',
        coerceRecords<Workspace>('workspace', stored.workspaces),
        outbox,
        now,
      ),
      cursor: typeof stored.cursor === 'string' ? stored.cursor : null,
      outbox,
    })
  }

  async function load() {
    core.advanceGeneration()
    const isCurrent = core.createFreshnessCheck()
    isLoaded = false
    let stored: Record<string, unknown> | null = null
    let isParsed = false
    try {
      // Lets the first screen render and respond before the account document is parsed.
      if (core.deps.startupCache) await core.deps.whenIdle?.()
      stored = await document.load()
      if (!isCurrent()) return
      // When the store restarts, the old data stays visible until the stored account is loaded.
      core.resetState()
      if (isRecord(startupPlan)) core.update({todayPlan: startupPlan})
      startupPlan = null
      if (stored) apply(stored)
      isParsed = stored !== null
    } catch {
      if (!isCurrent()) return
      // When the account document couldn't be read at all, it must not be overwritten: the next start may succeed.
      if (!document.quarantine()) return core.update({isHydrated: true})
    }
    isLoaded = true
    core.update({isHydrated: true, ...(isParsed && {isLoading: false})})
  }

  function save(): Promise<void> {
    if (!canWrite()) return Promise.resolve()
    return writeQueue.write(async () => {
      const revision = core.revision()
      if (!canWrite() || savedRevision === revision) return
      try {
        await document.write()
        hasWriteFailed = false
        retryMs = RETRY_MS
        hasWarned = false
      } catch {
        // A single failure is often temporary, so only the second one alerts the user.
        if (hasWriteFailed) showUnsavedChangesAlert()
        hasWriteFailed = true
        cancelRetry()
        // The delay only grows after scheduled retries, not after writes caused by edits.
        cancelRetry = core.scheduleTimeout(retryMs, () => {
          retryMs = Math.min(retryMs * 2, MAX_RETRY_MS)
          void save()
        })
        return
      }
      savedRevision = revision
      cancelStartupCacheSave()
      cancelStartupCacheSave = core.scheduleTimeout(STARTUP_CACHE_DELAY_MS, saveStartupCache)
    })
  }

  /** Warns only when changes have been unsent for a while. Online, the service soon has them. */
  function showUnsavedChangesAlert() {
    const [oldest] = core.get().outbox
    if (hasWarned || !oldest || core.now() - Date.parse(oldest.createdAt) < UNSENT_WARNING_MS)
      return
    hasWarned = true
    core.deps.showAlert(dataCopy.errors.notKeptTitle, dataCopy.errors.notKept)
  }

  /** The startup cache is optional: without it the next start is only slower. */
  function saveStartupCache() {
    const {buildStartupCache, storage} = core.deps
    if (!buildStartupCache) return
    const job = async () => {
      const writeId = document.getWriteId()
      const nextSource = [writeId, new Date(core.now()).toDateString(), core.get().todayPlan]
      const isUnchanged = nextSource.every((part, at) => part === startupCacheSource[at])
      if (!writeId || !canWrite() || savedRevision !== core.revision() || isUnchanged) return
      const state = withPendingDelete(core.get())
      const text = serializeStartupCache(writeId, core.now(), day => buildStartupCache(state, day))
      await storage.setItem(getStartupCacheKey(key), text)
      startupCacheSource = nextSource
    }
    writeQueue.add(job).catch(() => undefined)
  }

  core.watch(
    () => [canWrite(), core.revision()],
    () => void save(),
  )
  core.watch(
    () => [],
    () => {
      void load()
      // When the store stops, the last change may not have been saved yet.
      return () => void save()
    },
  )
  core.watch(
    () => [],
    () =>
      core.deps.appState.subscribe(state => {
        if (state !== 'background') return
        void save().then(saveStartupCache)
        void document.compact()
      }),
  )

  async function saveWithRetries() {
    for (let attempt = 0; attempt < MAX_ATTEMPTS; attempt += 1) {
      await save()
      if (!hasWriteFailed) return
      await new Promise<void>(resolve => void core.deps.clock.setTimeout(resolve, RETRY_MS))
    }
  }

  return {
    save,
    saveWithRetries,
    whenWritten: () => writeQueue.add(async () => {}),
    async resetAccountData() {
      core.advanceGeneration()
      isLoaded = false
      const userId = core.userId ?? ''
      const draftKeys = [
        persistedDraftsStorageKey(userId),
        ...listNoteStorageKeys(userId, core.get().notes),
      ]
      core.resetState()
      await writeQueue.add(async () => {
        for (const name of [getStartupCacheKey(key), ...draftKeys]) {
          await core.deps.storage.removeItem(name)
        }
        await document.remove()
        savedRevision = -1
      })
    },
    resumeAccountDataSync() {
      // After signing in, the store receives the session a moment later.
      void core
        .until(() => core.session().isAuthenticated)
        .then(() => {
          core.advanceGeneration()
          isLoaded = true
          core.update({isHydrated: true})
        })
    },
  }
}
