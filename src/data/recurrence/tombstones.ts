import {isRecord} from '@/auth/api/errors'
import type {
  CalendarEvent,
  LocalSeriesTombstoneBucket,
  LocalSeriesTombstones,
  RecordKind,
  Task,
  UnconfirmedDelete,
} from '@/data/types'
import {getEventSeriesId, getTaskSeriesId, isNonEmptyString} from './rules'
import {normalizeInstant} from './time'

/**
 * Tombstones of the series that the user deleted on this device. The cache and stale responses can still
 * contain them, so every incoming list is filtered.
 */

type SeriesKind = 'task' | 'event'

export const EMPTY_LOCAL_SERIES_TOMBSTONES: LocalSeriesTombstones = {
  version: 1,
  task: {seriesIds: [], entityIds: []},
  event: {seriesIds: [], entityIds: []},
}

const normalizeIds = (value: unknown): string[] =>
  Array.isArray(value) ? [...new Set(value.filter(isNonEmptyString).map(id => id.trim()))] : []

function normalizeBucket(value: unknown, legacySeriesIds: unknown): LocalSeriesTombstoneBucket {
  const bucket = isRecord(value) ? value : {}
  const seriesIds = normalizeIds(bucket.seriesIds)
  return {
    seriesIds: seriesIds.length > 0 ? seriesIds : normalizeIds(legacySeriesIds),
    entityIds: normalizeIds(bucket.entityIds),
  }
}

const isUnconfirmedDelete = (value: unknown): value is UnconfirmedDelete =>
  isRecord(value) &&
  (value.kind === 'task' || value.kind === 'event') &&
  isNonEmptyString(value.seriesId) &&
  (value.occurrenceAt === undefined || normalizeInstant(value.occurrenceAt) !== null)

/**
 * Parses the stored tombstones, whatever their shape. Older versions have the series IDs at the top level.
 */
export function normalizeLocalSeriesTombstones(value: unknown): LocalSeriesTombstones {
  const stored = isRecord(value) ? value : {}
  const unanswered = Array.isArray(stored.unanswered)
    ? stored.unanswered.filter(isUnconfirmedDelete)
    : []
  return {
    version: 1,
    task: normalizeBucket(stored.task, stored.taskSeriesIds),
    event: normalizeBucket(stored.event, stored.eventSeriesIds),
    ...(unanswered.length > 0 && {unanswered}),
  }
}

type ChangeIds = (known: readonly string[], given: readonly string[]) => string[]

const changingIds =
  (change: ChangeIds) =>
  (
    tombstones: LocalSeriesTombstones,
    kind: SeriesKind,
    seriesId: string,
    entityIds: readonly string[],
  ): LocalSeriesTombstones => {
    const known = normalizeLocalSeriesTombstones(tombstones)
    const bucket = known[kind]
    return {
      ...known,
      [kind]: {
        seriesIds: change(bucket.seriesIds, [seriesId]),
        entityIds: change(bucket.entityIds, entityIds),
      },
    }
  }

export const addLocalSeriesTombstone = changingIds((known, given) =>
  normalizeIds([...known, ...given]),
)

/** Removes the tombstone of a series whose delete is confirmed: another user may restore the series. */
export const removeLocalSeriesTombstone = changingIds((known, given) =>
  known.filter(id => !given.includes(id)),
)

// Unconfirmed deletes

const isSameDelete = (one: UnconfirmedDelete, other: UnconfirmedDelete) =>
  one.kind === other.kind &&
  one.seriesId === other.seriesId &&
  one.occurrenceAt === other.occurrenceAt

export const removeUnconfirmedDelete = (
  {unanswered = [], ...known}: LocalSeriesTombstones,
  gone: UnconfirmedDelete,
): LocalSeriesTombstones => {
  const left = unanswered.filter(one => !isSameDelete(one, gone))
  return {...known, ...(left.length > 0 && {unanswered: left})}
}

export const addUnconfirmedDelete = (
  tombstones: LocalSeriesTombstones,
  added: UnconfirmedDelete,
): LocalSeriesTombstones => ({
  ...tombstones,
  unanswered: [...(removeUnconfirmedDelete(tombstones, added).unanswered ?? []), added],
})

/** Replaces the local series ID once the service has assigned its own. */
export const replaceUnconfirmedDeleteSeriesId = (
  tombstones: LocalSeriesTombstones,
  seriesId: string,
  newId: string,
): LocalSeriesTombstones =>
  tombstones.unanswered?.some(one => one.seriesId === seriesId)
    ? {
        ...tombstones,
        unanswered: tombstones.unanswered.map(one =>
          one.seriesId === seriesId ? {...one, seriesId: newId} : one,
        ),
      }
    : tombstones

// Filters

// Every incoming list is filtered by the same few ID lists, so each gets a cached `Set`.
const idIndexes = new WeakMap<readonly string[], ReadonlySet<string>>()

function isListed(ids: readonly string[], id: string): boolean {
  if (ids.length === 0) return false
  let index = idIndexes.get(ids)
  if (!index) {
    index = new Set(ids)
    idIndexes.set(ids, index)
  }
  return index.has(id)
}

function isDeleted(
  tombstones: LocalSeriesTombstones,
  kind: SeriesKind,
  record: {id: string; occurrenceAt?: string | null},
): boolean {
  const {seriesIds, entityIds} = tombstones[kind]
  if (isListed(entityIds, record.id)) return true
  const seriesId = getTaskSeriesId(record)
  if (seriesId === null) return false
  const matchesRecord = (one: UnconfirmedDelete) =>
    one.kind === kind &&
    one.seriesId === seriesId &&
    (!one.occurrenceAt || one.occurrenceAt === normalizeInstant(record.occurrenceAt))
  return isListed(seriesIds, seriesId) || Boolean(tombstones.unanswered?.some(matchesRecord))
}

const isEmpty = ({unanswered, ...buckets}: LocalSeriesTombstones, kind: SeriesKind) =>
  !unanswered && buckets[kind].seriesIds.length === 0 && buckets[kind].entityIds.length === 0

export const isLocallyDeletedTaskSeries = (
  task: Task,
  tombstones: LocalSeriesTombstones,
): boolean => isDeleted(tombstones, 'task', task)

export const isLocallyDeletedEventSeries = (
  event: CalendarEvent,
  tombstones: LocalSeriesTombstones,
): boolean => isDeleted(tombstones, 'event', event)

/** Returns whether a record of any kind belongs to a deleted series. */
export const isLocallyDeletedSeries = (
  kind: RecordKind,
  record: Task | CalendarEvent | {id: string},
  tombstones: LocalSeriesTombstones,
): boolean => (kind === 'task' || kind === 'event') && isDeleted(tombstones, kind, record)

/** Removes deleted tasks at any depth. Returns the same list when nothing is removed. */
export function filterLocallyDeletedTaskSeries(
  tasks: Task[],
  tombstones: LocalSeriesTombstones,
): Task[] {
  if (isEmpty(tombstones, 'task')) return tasks
  let isSame = true
  const kept: Task[] = []
  for (const task of tasks) {
    if (isLocallyDeletedTaskSeries(task, tombstones)) {
      isSame = false
      continue
    }
    const subtasks = Array.isArray(task.subtasks)
      ? filterLocallyDeletedTaskSeries(task.subtasks, tombstones)
      : task.subtasks
    if (subtasks === task.subtasks) kept.push(task)
    else {
      isSame = false
      kept.push({...task, subtasks})
    }
  }
  return isSame ? tasks : kept
}

/** Removes deleted events. Returns the same list when nothing is removed. */
export function filterLocallyDeletedEventSeries(
  events: CalendarEvent[],
  tombstones: LocalSeriesTombstones,
): CalendarEvent[] {
  if (isEmpty(tombstones, 'event')) return events
  const kept = events.filter(event => !isLocallyDeletedEventSeries(event, tombstones))
  return kept.length === events.length ? events : kept
}

// Series deleted while their create request was in flight

export const shouldDiscardSeriesCreateResponse = (
  tombstones: LocalSeriesTombstones,
  kind: SeriesKind,
  localSeriesId: string,
  isStillQueued: boolean,
): boolean => !isStillQueued || isListed(tombstones[kind].seriesIds, localSeriesId)

/** Adds tombstones for both IDs of the series, the local one and the service's. */
export function addDiscardedSeriesCreateResponseTombstone(
  tombstones: LocalSeriesTombstones,
  kind: SeriesKind,
  localSeriesId: string,
  remoteSeriesId: string | null | undefined,
  entityIds: readonly string[],
): LocalSeriesTombstones {
  const withLocalId = addLocalSeriesTombstone(tombstones, kind, localSeriesId, entityIds)
  const remoteId = isNonEmptyString(remoteSeriesId) ? remoteSeriesId.trim() : localSeriesId
  return remoteId === localSeriesId
    ? withLocalId
    : addLocalSeriesTombstone(withLocalId, kind, remoteId, entityIds)
}

interface CreatedSeriesIdentity {
  kind: SeriesKind
  remoteSeriesId: string | null
  /** IDs of the records that the service created with the series. */
  entityIds: string[]
}

/** The service's response to a series create, with the lists fetched right after it. */
interface SeriesCreateResult {
  series?: unknown
  occurrences?: unknown
}

function createdSeriesIdentity<Item extends {id: string}>(
  kind: SeriesKind,
  series: unknown,
  lists: readonly unknown[],
  seriesIdOf: (item: Item) => string | null,
): CreatedSeriesIdentity {
  const remoteSeriesId = isRecord(series) && isNonEmptyString(series.id) ? series.id : null
  const items = lists.flatMap(list => (Array.isArray(list) ? (list as Item[]) : []))
  const ids = items.filter(item => seriesIdOf(item) === remoteSeriesId).map(item => item.id)
  return {
    kind,
    remoteSeriesId,
    entityIds: remoteSeriesId === null ? [] : [...new Set(ids.filter(isNonEmptyString))],
  }
}

export const getCreatedTaskSeriesResponseIdentity = (
  result: SeriesCreateResult & {tasks?: unknown},
): CreatedSeriesIdentity =>
  createdSeriesIdentity<Task>(
    'task',
    result.series,
    [result.tasks, result.occurrences],
    getTaskSeriesId,
  )

export const getCreatedEventSeriesResponseIdentity = (
  result: SeriesCreateResult & {events?: unknown},
): CreatedSeriesIdentity =>
  createdSeriesIdentity<CalendarEvent>(
    'event',
    result.series,
    [result.events, result.occurrences],
    getEventSeriesId,
  )

// Deleting a series on the service

interface SeriesDeleteSteps {
  deleteRemote: () => Promise<unknown>
  isNotFound: (failure: unknown) => boolean
  /** Asks whether to delete the local copy of a series that the service no longer has. */
  promptMissingLocalCopy: () => Promise<boolean>
  refresh: () => Promise<unknown>
  logFailure: (failure: unknown) => void
  createFailure: (failure: unknown) => unknown
}

/**
 * Deletes a series on the service. Returns what the caller must do locally, or throws the error from
 * `createFailure`.
 */
export async function commitTaskSeriesDelete(
  steps: SeriesDeleteSteps,
): Promise<'deletedLocally' | 'restore' | undefined> {
  try {
    await steps.deleteRemote()
  } catch (failure) {
    if (steps.isNotFound(failure))
      return (await steps.promptMissingLocalCopy()) ? 'deletedLocally' : 'restore'
    steps.logFailure(failure)
    throw steps.createFailure(failure)
  }
  try {
    await steps.refresh()
  } catch {
    // The delete succeeded, and the next refresh updates the lists.
  }
  return undefined
}
