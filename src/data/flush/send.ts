import {ApiError, getUserFacingMessage, isRecord, UserFacingError} from '@/auth/api/errors'
import {idempotencyHeaders} from '@/auth/api/sendOnce'
import {isAiConsentRequiredError} from '@/auth/consent/isAiConsentRequiredError'
import {getDeviceTimeZone} from '@/i18n/locale'
import {dataCopy} from '../copy'
import {omitFields} from '../model/changes'
import {getEntityServerUpdatedAt, isLocalId, toServerUpdatedAt} from '../model/syncState'
import {findTaskInTree} from '../model/taskTree'
import {
  buildNoteCreatePayload,
  buildWorkspaceUpdatePayload,
  NOTE_REFERENCES,
  sanitizeNoteCreatePayload,
} from '../model/writeBodies'
import {convertInstantsToClockTimes} from '../recurrence/eventMoments'
import {buildOrdinaryEventPatchPayload, buildOrdinaryEventUpsertPayload} from '../recurrence/events'
import {normalizeTaskRecurrenceMetadata} from '../recurrence/rules'
import {
  buildOrdinaryTaskUpsertPayload,
  getTaskOccurrencesRangePath,
  sanitizeOrdinaryTaskPayload,
} from '../recurrence/tasks'
import {
  getCreatedEventSeriesResponseIdentity,
  getCreatedTaskSeriesResponseIdentity,
} from '../recurrence/tombstones'
import type {StoreCore} from '../store/core'
import type {
  AgentOperations,
  ListFetch,
  Refresh,
  TaskRunOperations,
} from '../store/moduleInterfaces'
import {fetchEventOccurrences, fetchEvents, fetchList} from '../lists/fetchLists'
import type {
  CalendarEvent,
  Note,
  OutboxItem,
  RecordKind,
  RecurringRule,
  Task,
  Workspace,
} from '../types'
import {getMissingFields, hasQueuedNoteContent, isSameRecord} from '../outbox/queue'
import {createCreatedSeriesFinder} from './createdSeriesFinder'

type Payload = Record<string, unknown>

/** The created series. The ID is undefined if the response doesn't contain it. */
export type CreatedSeries = Partial<RecurringRule> & {id?: string}

interface SeriesResult<Item> {
  series: CreatedSeries
  listFetch: ListFetch
  /** The occurrences fetched after the create; null when fetching them failed. */
  occurrences: Item[] | null
}

interface TaskSeriesSyncResult extends SeriesResult<Task> {
  kind: 'taskSeries'
  tasks: Task[] | null
}

interface EventSeriesSyncResult extends SeriesResult<CalendarEvent> {
  kind: 'eventSeries'
  events: CalendarEvent[] | null
}

export type SeriesSyncResult = TaskSeriesSyncResult | EventSeriesSyncResult

export interface OutboxSender {
  /**
   * Sends the request of one item. Resolves to the service's response, for a new series to a
   * `SeriesSyncResult`.
   */
  sendOutboxItem: (item: OutboxItem) => Promise<unknown>
  fetchNote: (id: string) => Promise<Note>
  /** Returns the service's current version; null if it doesn't exist or isn't visible to the user. */
  fetchRecord: (kind: RecordKind, id: string) => Promise<unknown>
}

export const getCreatedSeriesResponseIdentity = (result: SeriesSyncResult) =>
  result.kind === 'taskSeries'
    ? getCreatedTaskSeriesResponseIdentity(result)
    : getCreatedEventSeriesResponseIdentity(result)

/** Returns whether the response contains a record with the service's ID. */
export const hasValidRemoteEntityId = (value: unknown): value is {id: string} =>
  isRecord(value) && typeof value.id === 'string' && value.id.trim() !== '' && !isLocalId(value.id)

export const isConflictError = (error: unknown): error is ApiError =>
  error instanceof ApiError && error.status === 409
export const isNotFoundError = (error: unknown): error is ApiError =>
  error instanceof ApiError && error.status === 404

/**
 * Returns whether the user lacks the permission. A missing AI consent isn't one, since it can still be given.
 */
export const isForbidden = (error: unknown): error is ApiError =>
  error instanceof ApiError && error.status === 403 && !isAiConsentRequiredError(error)

const REFUSAL_STATUSES: readonly number[] = [400, 403, 409, 422]

/** Returns whether the service refused the change, so that a retry would fail again. */
export const isRefusedByService = (error: unknown): boolean =>
  error instanceof ApiError && REFUSAL_STATUSES.includes(error.status)

export function getOutboxErrorMessage(error: unknown): string {
  if (isConflictError(error)) return dataCopy.sync.conflict
  return getUserFacingMessage(error, dataCopy.sync.failed)
}

/** Returns the reason in parentheses, or an empty string. */
export function getDeleteFailureDetails(error: unknown): string {
  const text = getUserFacingMessage(error, '')
  return text && ` (${text})`
}

export function getOutboxServerUpdatedAt(item: OutboxItem, cached: object | undefined) {
  if (item.operation === 'create') return null
  return item.serverUpdatedAt === undefined
    ? getEntityServerUpdatedAt(cached)
    : item.serverUpdatedAt
}

export const buildOutboxNoteUpsertPayload = (item: OutboxItem, cached: Partial<Note> | undefined) =>
  buildNoteCreatePayload({...cached, ...item.payload})

/** Returns the references that the change sets to null. They must be sent explicitly. */
export const getExplicitlyClearedNoteReferences = (payload: Payload = {}) =>
  NOTE_REFERENCES.filter(name => Object.hasOwn(payload, name) && payload[name] === null)

const REQUIRED_NOTE_FIELDS = ['title', 'text', 'content'] as const

const PATHS: Record<OutboxItem['kind'], string> = {
  task: '/tasks',
  note: '/notes',
  event: '/events',
  workspace: '/workspaces',
  taskSeries: '/tasks/series',
  eventSeries: '/events/series',
}

interface SenderDependencies
  extends Pick<AgentOperations, 'assignCreatedTask'>, Pick<Refresh, 'beginListFetch'> {
  runs: TaskRunOperations
}

export function createOutboxSender(
  core: StoreCore,
  {runs, assignCreatedTask, beginListFetch}: SenderDependencies,
): OutboxSender {
  /** Sends the item's ID as the idempotency key, so retries aren't applied twice. */
  const send = ({id}: OutboxItem, method: string, path: string, body?: unknown) =>
    core.request(path, {
      method,
      headers: idempotencyHeaders(id),
      ...(body !== undefined && {body: JSON.stringify(body)}),
    })
  const fetchNote = async (id: string) =>
    (await core.request(`/notes/${encodeURIComponent(id)}`)) as Note

  async function fetchRecord(kind: RecordKind, id: string): Promise<unknown> {
    // The service has no request for a single workspace.
    if (kind === 'workspace') {
      const workspaces = await fetchList<Workspace>(core, PATHS.workspace)
      return workspaces.find(workspace => workspace.id === id) ?? null
    }
    try {
      return await core.request(`${PATHS[kind]}/${encodeURIComponent(id)}`)
    } catch (error) {
      if (isNotFoundError(error) || isForbidden(error)) return null
      throw error
    }
  }

  async function sendTask(item: OutboxItem, path: string) {
    const {localId, payload = {}} = item
    if (item.operation === 'update') {
      return send(item, 'PATCH', path, sanitizeOrdinaryTaskPayload(payload))
    }
    // Only the create's own payload is sent. Later edits are separate changes.
    const body = buildOrdinaryTaskUpsertPayload(payload, null)
    if (!body.title) throw new UserFacingError(dataCopy.errors.taskSyncNoTitle)
    const reply = await send(item, 'PUT', path, {...body, updatedAt: null}).catch(
      async (error: unknown) => {
        // A service without support for idempotency keys can reject the repeated create.
        const created =
          item.wasSent && isConflictError(error) && (await fetchRecord('task', localId))
        if (created) return created
        throw error
      },
    )

    const agentId = item.agentIdAfterCreate?.trim()
    if (!agentId || !core.session().hasAiConsent || !hasValidRemoteEntityId(reply)) return reply
    const cached = findTaskInTree(core.get().tasks, localId)
    const created = {...cached, ...(reply as unknown as Task)}
    try {
      const {task, run} = await assignCreatedTask(created, agentId, {
        isRepeated: item.wasSent === true,
      })
      runs.upsertTaskRun(run)
      return normalizeTaskRecurrenceMetadata(task)
    } catch (error) {
      if (isAiConsentRequiredError(error)) return reply
      // The task exists by now, so an error of the agent assignment must not look like one of the task.
      if (!isRefusedByService(error) && !isNotFoundError(error))
        throw new UserFacingError(getOutboxErrorMessage(error), {cause: error})
      const {changeRefusedTitle, changeRefused} = dataCopy.errors
      const reason = getOutboxErrorMessage(error)
      core.deps.showAlert(changeRefusedTitle, changeRefused([created.title], reason))
      return reply
    }
  }

  /**
   * Text typed after a change without text is based on the same version. If that change is now sent over a newer one,
   * the text must not replace what others have written.
   */
  const markQueuedTextAsConflict = (item: OutboxItem) =>
    core.update(({outbox}) => ({
      outbox: outbox.map(other =>
        isSameRecord(other, item) && hasQueuedNoteContent(other)
          ? {...other, conflict: true, error: dataCopy.sync.conflict}
          : other,
      ),
    }))

  /**
   * Notes are always sent in full. If the store's copy is incomplete, the note is fetched first, or its other
   * fields would be cleared. It is also fetched before retrying a change without text, which can't conflict
   * and so can use the current version.
   */
  async function sendNote(item: OutboxItem, path: string) {
    const cached = core.get().notes.find(({id}) => id === item.localId)
    let baseNote: Partial<Note> | undefined = item.operation === 'create' ? undefined : cached
    let base = getOutboxServerUpdatedAt(item, cached)
    let isRebased = false
    if (item.operation === 'update') {
      const isIncomplete =
        !cached ||
        Boolean(cached.replaced) ||
        REQUIRED_NOTE_FIELDS.some(field => cached[field] === undefined)
      const hasNoText = !hasQueuedNoteContent(item)
      if (isIncomplete || (hasNoText && item.attempts > 0)) {
        try {
          baseNote = await fetchNote(item.localId)
          if (hasNoText) {
            const version = toServerUpdatedAt(baseNote.updatedAt)
            isRebased = version !== base
            // `workspace` is ignored, because the service returns only a summary of it.
            const missing = getMissingFields(item, baseNote).filter(
              ([name]) => name !== 'workspace',
            )
            // Marked before sending, because the reply may be lost.
            if (isRebased && missing.length > 0) markQueuedTextAsConflict(item)
            base = version
          }
        } catch (error) {
          // Unsent text of a remotely deleted note is sent anyway, which restores the note.
          if (hasNoText || !isNotFoundError(error)) throw error
        }
      }
    }
    const cleared =
      item.operation === 'update' ? getExplicitlyClearedNoteReferences(item.payload) : []
    const body = sanitizeNoteCreatePayload(buildOutboxNoteUpsertPayload(item, baseNote), cleared)
    const replacedFields = baseNote?.replaced?.filter(
      field => !Object.hasOwn(item.payload ?? {}, field),
    )
    const reply = await send(item, 'PUT', path, {
      ...omitFields(body, replacedFields ?? []),
      updatedAt: base,
    })
    // If the response has the version that was just fetched, the service has only repeated its response to an earlier
    // attempt, and that version is the user's own.
    if (isRebased && toServerUpdatedAt((reply as Note | null)?.updatedAt) !== base)
      markQueuedTextAsConflict(item)
    return reply
  }

  function sendEvent(item: OutboxItem, path: string) {
    const {payload = {}} = item
    if (item.operation === 'update') {
      const body = buildOrdinaryEventPatchPayload(payload, core.now())
      return send(item, 'PATCH', path, convertInstantsToClockTimes(body, getDeviceTimeZone()))
    }
    const body = buildOrdinaryEventUpsertPayload(payload, null, core.now())
    return send(item, 'POST', '/events', convertInstantsToClockTimes(body, getDeviceTimeZone()))
  }

  function sendWorkspace(item: OutboxItem) {
    return item.operation === 'create'
      ? send(item, 'POST', '/workspaces', item.payload)
      : send(
          item,
          'PATCH',
          `/workspaces/${item.localId}`,
          buildWorkspaceUpdatePayload(item.payload ?? {}),
        )
  }

  /** The lists are fetched right after the create, because they then contain the new occurrences. */
  async function sendSeries(
    item: OutboxItem,
    kind: SeriesSyncResult['kind'],
  ): Promise<SeriesSyncResult> {
    const body = item.payload?.seriesPayload as {recurrence: RecurringRule} | undefined
    if (!body) {
      const {taskSeriesRestoreFailed, eventSeriesRestoreFailed} = dataCopy.errors
      throw new UserFacingError(
        kind === 'taskSeries' ? taskSeriesRestoreFailed : eventSeriesRestoreFailed,
      )
    }
    const finder = createCreatedSeriesFinder(core.get(), body, core.now())
    /**
     * Searches for a series from an earlier attempt: some services don't support idempotency keys for series,
     * so a retry would create a duplicate.
     */
    const findEarlier = async ({window, findId}: NonNullable<typeof finder>) =>
      findId(
        kind === 'taskSeries'
          ? await fetchList<Task>(core, getTaskOccurrencesRangePath(window))
          : await fetchEventOccurrences(core, [window]),
      )
    const earlierId = item.wasSent && finder ? await findEarlier(finder) : null
    const reply = earlierId ? {id: earlierId} : await send(item, 'POST', PATHS[kind], body)
    const withId = (occurrences: readonly (Task | CalendarEvent)[] | null): CreatedSeries =>
      hasValidRemoteEntityId(reply)
        ? reply
        : {id: (occurrences && finder?.findId(occurrences)) ?? undefined}
    const listFetch = beginListFetch()
    const fetchBoth = <Item>(list: Promise<Item[]>, generated: Promise<Item[]>) =>
      Promise.all([list, generated].map(read => read.catch(() => null)))
    if (kind === 'taskSeries') {
      const [tasks = null, occurrences = null] = await fetchBoth(
        fetchList<Task>(core, '/tasks'),
        fetchList<Task>(core, getTaskOccurrencesRangePath(core.now())),
      )
      return {kind, series: withId(occurrences), listFetch, tasks, occurrences}
    }
    const [events = null, occurrences = null] = await fetchBoth(
      fetchEvents(core, listFetch.windows),
      fetchEventOccurrences(core, listFetch.windows),
    )
    return {kind, series: withId(occurrences), listFetch, events, occurrences}
  }

  return {
    fetchNote,
    fetchRecord,
    async sendOutboxItem(item) {
      const path = `${PATHS[item.kind]}/${encodeURIComponent(item.localId)}`
      if (item.operation === 'delete') return send(item, 'DELETE', path)
      switch (item.kind) {
        case 'task':
          return sendTask(item, path)
        case 'note':
          return sendNote(item, path)
        case 'event':
          return sendEvent(item, path)
        case 'workspace':
          return sendWorkspace(item)
        case 'taskSeries':
        case 'eventSeries':
          return sendSeries(item, item.kind)
      }
    },
  }
}
