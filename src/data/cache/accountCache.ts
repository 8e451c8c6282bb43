import {isRecord} from '@/auth/api/errors'
import {createSerialQueue} from '@/platform/createSerialQueue'
import {dataCopy} from '../copy'
import {canonicalizeNoteCollection, filterRecordsWithId} from '../model/lists'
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
/** Where a document that could not be read waits for someone who can. */
export const getUnreadableCacheKey = (userId: string | null) =>
  `${getAccountCacheKey(userId)}:unreadable`

/** A full or busy disk may have room again, soon or after a while. */
const RETRY_MS = 1000
const LONGEST_RETRY_MS = 60_000
const MOST_TRIES = 3
/** Unsent for so long, a change that isn't on the device either may get lost. */
const UNSENT_MS = 5000
/** The account has come to rest when nothing was written for so long. */
const REST_MS = 1000

const LISTS = [
  'tasks',
  'notes',
  'events',
  'workspaces',
  'outbox',
] as const satisfies readonly (keyof StoreState)[]

export interface AccountCache {
  /** Resolves when everything that the store holds now is on the device, or couldn't be written. */
  save: () => Promise<void>
  /** The same for the last time: it waits for a disk that refuses at first. */
  saveWithRetries: () => Promise<void>
  /** Resolves when nothing is being written any more. */
  whenWritten: () => Promise<void>
  resetAccountData: () => Promise<void>
  resumeAccountDataSync: () => void
}

interface CacheNeeds {
  /** Whether something that the service has sent stands in no list yet. */
  isHoldingBack: () => boolean
}

/** One operation on the document at a time; of writes that wait, only the newest is carried out. */
export function createWriteQueue() {
  const inTurn = createSerialQueue()
  let waiting: Promise<void> | null = null

  const add = <Result>(job: () => Promise<Result>): Promise<Result> => {
    // A write asked for from here on belongs behind this job.
    waiting = null
    return inTurn(job)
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
  isRecord(value) &&
  ['id', 'kind', 'operation', 'localId'].every(field => typeof value[field] === 'string') &&
  (value.payload === undefined || isRecord(value.payload)) &&
  typeof value.attempts === 'number'

export function createAccountCache(core: StoreCore, {isHoldingBack}: CacheNeeds): AccountCache {
  const key = getAccountCacheKey(core.userId)
  const chain = createWriteQueue()
  /** The store holds what the device has, so the device may take what the store holds. */
  let isLoaded = false
  /** The store's revision that is on the device. */
  let written = -1
  /** The device's storage didn't take the last write. */
  let hasWriteFailed = false
  let retryMs = RETRY_MS
  let cancelRetry = () => {}
  let hasWarned = false
  /** What the opening on the device was made of. */
  let described: unknown[] = []
  /** The document has no place for the day plan, so the one that the opening shows goes on. */
  let openedPlan = core.deps.startupCache?.todayPlan
  let cancelOpening = () => {}

  const canWrite = () => isLoaded && core.get().isHydrated && core.session().isAuthenticated

  /** A record whose delete can be undone stands in no list, yet it is there should the app end now. */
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
    // What is being deleted or held back stands in no list. Should the app end before that is
    // settled, only a device without a position is sent everything again.
    const isIncomplete = state.pendingDelete || isHoldingBack()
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
    inTurn: chain.add,
    small: core.deps.smallDocument,
  })

  function apply(stored: Record<string, unknown>) {
    const now = core.nowIso()
    const tombstones = normalizeLocalSeriesTombstones(stored.localSeriesTombstones)
    const queued = filterRecordsWithId(stored.outbox).filter(isOutboxItem)
    // The queue comes first: whatever is wrong with the records, unsent changes stay.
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
      notes: canonicalizeNoteCollection(applyOutboxToEntities('note', migrated.notes, outbox, now)),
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
    let isUnderstood = false
    try {
      // What is shown already comes first, and whoever presses something there.
      if (core.deps.startupCache) await core.deps.whenIdle?.()
      stored = await document.load()
      if (!isCurrent()) return
      // Not before: a store that starts again shows what it had until then.
      core.resetState()
      if (isRecord(openedPlan)) core.update({todayPlan: openedPlan})
      openedPlan = null
      if (stored) apply(stored)
      isUnderstood = stored !== null
    } catch {
      if (!isCurrent()) return
      // What can't be read now may be readable at the next start, so nothing is written over it.
      if (!document.quarantine()) return core.update({isHydrated: true})
    }
    isLoaded = true
    core.update({isHydrated: true, ...(isUnderstood && {isLoading: false})})
  }

  function save(): Promise<void> {
    if (!canWrite()) return Promise.resolve()
    return chain.write(async () => {
      const revision = core.revision()
      if (!canWrite() || written === revision) return
      try {
        await document.write()
        hasWriteFailed = false
        retryMs = RETRY_MS
        hasWarned = false
      } catch {
        // One that fails alone has mostly done so by chance.
        if (hasWriteFailed) showUnsavedChangesAlert()
        hasWriteFailed = true
        cancelRetry()
        // Changes made meanwhile are tries, too, but no reason to wait longer.
        cancelRetry = core.scheduleTimeout(retryMs, () => {
          retryMs = Math.min(retryMs * 2, LONGEST_RETRY_MS)
          void save()
        })
        return
      }
      written = revision
      cancelOpening()
      cancelOpening = core.scheduleTimeout(REST_MS, saveStartupCache)
    })
  }

  /** With a connection, whatever the device can't take is soon with the service. */
  function showUnsavedChangesAlert() {
    const [oldest] = core.get().outbox
    if (hasWarned || !oldest || core.now() - Date.parse(oldest.createdAt) < UNSENT_MS) return
    hasWarned = true
    core.deps.showAlert(dataCopy.errors.notKeptTitle, dataCopy.errors.notKept)
  }

  /** Without it the next start only takes longer. */
  function saveStartupCache() {
    const {buildStartupCache, storage} = core.deps
    if (!buildStartupCache) return
    const job = async () => {
      const mark = document.getWriteId()
      const source = [mark, new Date(core.now()).toDateString(), core.get().todayPlan]
      const isDescribed = source.every((part, at) => part === described[at])
      if (!mark || !canWrite() || written !== core.revision() || isDescribed) return
      const state = withPendingDelete(core.get())
      const text = serializeStartupCache(mark, core.now(), day => buildStartupCache(state, day))
      await storage.setItem(getStartupCacheKey(key), text)
      described = source
    }
    chain.add(job).catch(() => undefined)
  }

  core.watch(
    () => [canWrite(), core.revision()],
    () => void save(),
  )
  core.watch(
    () => [],
    () => void load(),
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
  // The last change may be younger than the last write.
  core.onStop(() => void save())

  async function saveWithRetries() {
    for (let tries = 0; tries < MOST_TRIES; tries += 1) {
      await save()
      if (!hasWriteFailed) return
      await new Promise<void>(resolve => void core.deps.clock.setTimeout(resolve, RETRY_MS))
    }
  }

  return {
    save,
    saveWithRetries,
    whenWritten: () => chain.add(async () => {}),
    async resetAccountData() {
      core.advanceGeneration()
      isLoaded = false
      const userId = core.userId ?? ''
      const typedKeys = [
        persistedDraftsStorageKey(userId),
        ...listNoteStorageKeys(userId, core.get().notes),
      ]
      core.resetState()
      await chain.add(async () => {
        for (const name of [getStartupCacheKey(key), ...typedKeys]) {
          await core.deps.storage.removeItem(name)
        }
        await document.remove()
        written = -1
      })
    },
    resumeAccountDataSync() {
      const resume = () => {
        core.advanceGeneration()
        isLoaded = true
        core.update({isHydrated: true})
      }
      if (core.session().isAuthenticated) return resume()
      // Of a session that has just come back the store hears a moment later.
      const stopWaiting = core.subscribe(() => {
        if (!core.session().isAuthenticated) return
        stopWaiting()
        resume()
      })
    },
  }
}
