/**
 * Operations on series of tasks and events. Changes of series and occurrences are sent directly; only the
 * create of a series is queued in the outbox.
 */
import {UserFacingError} from '@/auth/api/errors'
import {sendOnce} from '@/auth/api/sendOnce'
import type {AnalyticsProperties} from '@/platform/analytics/analytics'
import type {DataOperations} from '../context'
import {dataCopy} from '../copy'
import {omitFields} from '../model/changes'
import {findRecordWorkspace, workspaceIdOf} from '../model/recordWorkspace'
import {hasValidRemoteEntityId, isNotFoundError} from '../flush/send'
import {excludeOccurrence, occurrencePath} from '../recurrence/payloads'
import {promptRecurringDeleteScope} from '../recurrence/prompts'
import {
  getPreviousRemindersAndAttendees,
  type ListsBefore,
  rebaseLists,
} from '../recurrence/rebaseLists'
import {
  getTaskSeriesId,
  getTaskSimpleRecurrenceValue,
  isValidRecurring,
  normalizeTaskRecurrenceMetadata,
} from '../recurrence/rules'
import {normalizeInstant} from '../recurrence/time'
import type {StoreCore} from '../store/core'
import type {CalendarEvent, RecurringRule, Task} from '../types'
import {createSeriesDeleteOperations, type SeriesDependencies} from './seriesDeleteOperations'
import type {SeriesAdapter} from './seriesAdapters'
import {createSeriesClient, type RemoteSeries} from './seriesClient'
import {applyEditToSeriesRule, readSeriesEdit, type SeriesEdit} from './seriesRule'

type DeleteOptions = Parameters<DataOperations['deleteTask']>[1]

/** Identifies an occurrence. */
interface Occurrence {
  seriesId: string
  occurrenceAt: string
}

export function createSeriesOperations<Item extends Task | CalendarEvent>(
  core: StoreCore,
  dependencies: SeriesDependencies,
  adapter: SeriesAdapter<Item>,
) {
  const {outbox, flush, refresh} = dependencies
  const client = createSeriesClient(core, flush, adapter)
  const deletes = createSeriesDeleteOperations(core, dependencies, adapter, client)
  const seriesIdOf = (item: Partial<Item> | undefined) => getTaskSeriesId(item as Partial<Task>)
  const today = () => new Date(core.now())

  /** Sends a PATCH request and returns the updated record. Throws if the response contains none. */
  async function patch(path: string, buildBody: () => object): Promise<Item> {
    // The body is built for each attempt, because its clock times depend on the current time zone.
    const send = sendOnce((path, options) =>
      core.request(path, {...options, body: JSON.stringify(buildBody())}),
    )
    const reply = await send(path, {method: 'PATCH'})
    if (!hasValidRemoteEntityId(reply)) throw new UserFacingError(dataCopy.errors.wrongObject)
    return normalizeTaskRecurrenceMetadata(reply as Task) as Item
  }

  /** Applies the user's changes of reminders and attendees, from `known` on, to the lists that the service has now. */
  function mergeLists(change: Partial<Item>, known: Item | undefined, latest: Item) {
    const before = known && getPreviousRemindersAndAttendees(change, known)
    if (!before) return change
    const {attendees} = latest as ListsBefore
    // The service may create the record of a generated occurrence without the lists of its series.
    const mayLackLists = known.isVirtual && !latest.isVirtual
    const isComplete = (list: readonly unknown[] | null | undefined) =>
      list && (list.length > 0 || !mayLackLists)
    // The editor loads reminders that a stored record doesn't contain, so its list is complete.
    const hasKnownReminders = known.reminders || (known.isVirtual && latest.isVirtual)
    const current = {
      ...known,
      ...(hasKnownReminders && isComplete(latest.reminders) && {reminders: latest.reminders}),
      ...(isComplete(attendees) && {attendees}),
    }
    return rebaseLists(adapter.kind, change, before, current)
  }

  /**
   * Changes an occurrence. The service creates a record for it and assigns the ID, so this can't be queued.
   */
  async function changeOccurrence(
    given: Partial<Item>,
    stored: Item | undefined,
    {seriesId, occurrenceAt}: Occurrence,
  ): Promise<Item> {
    const isCurrent = core.createFreshnessCheck()
    const edit = core.ids.resolveIn(given)
    const known = core.ids.resolveIn(stored)
    const occurrence = await patch(occurrencePath(adapter.collection, seriesId, occurrenceAt), () =>
      adapter.buildOccurrencePatch(edit, known, core.now()),
    )
    const change = mergeLists(edit, known, occurrence)
    const recordPatch = adapter.buildRecordPatch(change, occurrence, known)
    const latest = recordPatch
      ? await patch(
          `/${adapter.collection}/${encodeURIComponent(occurrence.id)}`,
          () => recordPatch,
        )
      : occurrence
    const reminders =
      change.reminders && (await adapter.saveReminders?.(core, occurrence.id, change.reminders))

    const item = core.withSynced<Item>({
      ...occurrence,
      ...latest,
      // With another ID from the second response, this would replace another record.
      id: occurrence.id,
      seriesId: seriesIdOf(latest) ?? seriesIdOf(occurrence) ?? seriesId,
      occurrenceAt: latest.occurrenceAt ?? occurrence.occurrenceAt ?? occurrenceAt,
      isVirtual: false,
      ...adapter.getFieldsMissingInResponse(change, [occurrence, latest], known),
      ...(reminders && {reminders}),
    })
    if (isCurrent()) deletes.putOccurrence(item, seriesId, occurrenceAt)
    return item
  }

  /**
   * Also applies a change of the series to the opened occurrence if that has its own record, since it no
   * longer inherits the series' fields. This is sent first, because moving the series changes the
   * occurrence's day.
   */
  async function updateOpenedOccurrence(seriesId: string, {change, opened}: SeriesEdit<Item>) {
    const occurrenceAt = normalizeInstant(opened?.occurrenceAt)
    if (opened?.isVirtual !== false || !occurrenceAt) return
    const fields = omitFields(change, adapter.ruleFields as readonly string[]) as Partial<Item>
    const changedNames = Object.keys(fields).filter(name => !IDENTITY_FIELDS.includes(name))
    if (changedNames.length === 0) return
    try {
      await changeOccurrence(fields, opened, {seriesId, occurrenceAt})
    } catch (error) {
      // Another device has deleted this occurrence.
      if (!isNotFoundError(error)) throw error
    }
  }

  /** Excludes occurrences whose delete is unconfirmed, because moving the series changes their days. */
  function excludeUnconfirmedDeletes(
    {rule, occurrences}: RemoteSeries<Item>,
    seriesId: string,
  ): RemoteSeries<Item> {
    const {unanswered = []} = core.get().localSeriesTombstones
    const deletedOccurrences = unanswered.flatMap(one =>
      one.kind === adapter.kind && one.seriesId === seriesId && one.occurrenceAt
        ? (client.findOccurrence(occurrences, one.occurrenceAt) ?? [])
        : [],
    )
    return {
      rule: deletedOccurrences.reduce(
        (left, {occurrenceAt}) => excludeOccurrence(left, occurrenceAt),
        rule,
      ),
      occurrences: occurrences.filter(one => !deletedOccurrences.includes(one)),
    }
  }

  return {
    find: (id: string) => client.find(id),

    createSeries(
      item: Partial<Item>,
      rule: RecurringRule,
      analyticsProperties: AnalyticsProperties,
    ) {
      const id = core.createLocalId(adapter.seriesKind)
      const workspace = item.workspace ?? findRecordWorkspace(item, core.get().workspaces)
      const builtSeries = adapter.buildSeries(id, {...item, workspace}, rule, core.now())
      const {seriesPayload} = builtSeries
      const localOccurrences = builtSeries.localOccurrences.map(one =>
        core.withLocalSync(one, 'local'),
      )
      core.update(state =>
        client.withItems(adapter.merge(adapter.itemsOf(state), localOccurrences)),
      )
      outbox.enqueueChange(adapter.seriesKind, 'create', id, {
        payload: {seriesPayload, localOccurrences},
      })
      core.deps.capture(`${adapter.kind} created`, {
        ...analyticsProperties,
        is_recurring: true,
        has_workspace: workspaceIdOf(item) !== null,
        has_reminder: Boolean(seriesPayload.reminders?.length),
      })
      const {recurrence, ...fields} = seriesPayload
      return {...fields, ...recurrence, id}
    },

    /** Returns the occurrence that the change is for; null for an ordinary record. */
    readOccurrence(change: Partial<Item>, stored: Item | undefined): Occurrence | null {
      if (getTaskSimpleRecurrenceValue({...stored, ...change} as Partial<Task>)) return null
      const seriesId = seriesIdOf(change) ?? seriesIdOf(stored)
      if (!seriesId && !change.occurrenceAt && !change.isVirtual && !stored?.isVirtual) return null
      const occurrenceAt = normalizeInstant(stored?.occurrenceAt ?? change.occurrenceAt)
      if (!seriesId || !occurrenceAt) throw new UserFacingError(adapter.copy().occurrenceMissing)
      return {seriesId, occurrenceAt}
    },

    updateOccurrence: (
      change: Partial<Item>,
      stored: Item | undefined,
      {seriesId, occurrenceAt}: Occurrence,
    ): Promise<Item> =>
      client.runInOrder(
        seriesId,
        async () => {
          core.assertCanEdit(stored, change)
          const confirmedId = await client.confirm(seriesId, change)
          return changeOccurrence(change, stored, {seriesId: confirmedId, occurrenceAt})
        },
        occurrenceAt,
      ),

    async updateSeries(
      givenSeriesId: string,
      given: Partial<Item>,
      recurring: RecurringRule,
      shownAt?: Date | null,
    ): Promise<unknown> {
      core.requireAuthenticated()
      const {seriesMissing, recurringInvalid} = adapter.copy()
      if (!givenSeriesId) throw new UserFacingError(seriesMissing)
      if (!isValidRecurring(recurring)) throw new UserFacingError(recurringInvalid)
      core.assertWorkspaceCanEdit(workspaceIdOf(given))
      const opened = given.id ? client.find(given.id) : undefined
      const initialEdit = readSeriesEdit(adapter, given, opened, shownAt, core.now())
      if (initialEdit.start || given.recurring) deletes.commitPendingOccurrenceDelete(givenSeriesId)
      const reply = await client.runInOrder(givenSeriesId, async () => {
        const seriesId = await client.confirm(givenSeriesId, given)
        const edit = {...initialEdit, change: core.ids.resolveIn(given)}
        const openedAt = opened?.occurrenceAt ? [Date.parse(opened.occurrenceAt)] : []
        /** The rule of the previous attempt, which the service may have applied although its response was lost. */
        let sent: RecurringRule | undefined
        function buildRule(known: RemoteSeries<Item>) {
          const series = excludeUnconfirmedDeletes(known, seriesId)
          // No occurrence was found around today, so the editor's rule is used.
          if (!series.rule) return recurring
          if (sent && hasSameDays(sent, series.rule)) return series.rule
          return applyEditToSeriesRule(adapter, series.rule, series, edit, today())
        }
        return client.patch(seriesId, async () => {
          const known = await client.read(seriesId, [core.now(), ...openedAt])
          const rule = buildRule(known)
          if (!sent) await updateOpenedOccurrence(seriesId, edit)
          sent = rule
          // Generated occurrences have the lists of the series. Those of the opened occurrence can differ.
          const latest = known.occurrences.find(({isVirtual}) => isVirtual)
          const change = latest ? mergeLists(edit.change, opened, latest) : edit.change
          const body = adapter.buildSeriesPatch(change, rule)
          return {...body, recurrence: {...body.recurrence, dtstart: rule.dtstart}}
        })
      })
      await refresh[adapter.refreshItems]()
      return reply
    },

    /** Deletes an occurrence or its series, after asking which. Returns false for an ordinary record. */
    async deleteItem(item: Item, options: DeleteOptions): Promise<boolean> {
      if (!seriesIdOf(item) || !normalizeInstant(item.occurrenceAt)) return false
      const isCurrent = core.createFreshnessCheck()
      const scope =
        options?.scope ?? (await promptRecurringDeleteScope(adapter.kind, core.deps.showAlert))
      if (!scope || !isCurrent()) return true
      // The lists may have been refreshed while the alert was open.
      const current = client.find(item.id) ?? core.ids.resolveIn(item)
      const seriesId = seriesIdOf(current)!
      if (scope === 'series') deletes.deleteSeries(current, seriesId)
      else deletes.deleteOccurrence(current, seriesId, normalizeInstant(current.occurrenceAt)!)
      return true
    },
  }
}

const hasSameDays = (one: RecurringRule, other: RecurringRule) =>
  one.dtstart === other.dtstart && one.rrule === other.rrule && one.timezone === other.timezone

/** Fields that identify the occurrence. */
const IDENTITY_FIELDS: readonly string[] = ['id', 'seriesId', 'occurrenceAt', 'isVirtual']
