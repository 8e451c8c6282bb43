/**
 * What is done with repeating tasks and repeating events. Their occurrences and series are changed on the
 * service directly; only a series that was made here waits in the queue like any new record.
 */
import {UserFacingError} from '@/auth/api/errors'
import {sendOnce} from '@/auth/api/sendOnce'
import type {AnalyticsProperties} from '@/platform/analytics/analytics'
import type {DataOperations} from '../context'
import {dataCopy} from '../copy'
import {omit} from '../model/changes'
import {findRecordWorkspace, workspaceIdOf} from '../model/recordWorkspace'
import {hasValidRemoteEntityId, isNotFoundError} from '../flush/send'
import {excludeOccurrence, occurrencePath, seriesPath} from '../recurrence/payloads'
import {promptRecurringDeleteScope} from '../recurrence/prompts'
import {
  getTaskSeriesId,
  getTaskSimpleRecurrenceValue,
  isValidRecurring,
  normalizeTaskRecurrenceMetadata,
} from '../recurrence/rules'
import {normalizeInstant} from '../recurrence/time'
import type {StoreCore} from '../store/core'
import type {CalendarEvent, RecurringRule, Task} from '../types'
import {createSeriesDeleteOperations, type RepeatNeeds} from './seriesDeleteOperations'
import type {SeriesAdapter} from './seriesAdapters'
import {createSeriesClient, type RemoteSeries} from './seriesClient'
import {applyEditToSeriesRule, readSeriesEdit, type SeriesEdit} from './seriesRule'

type DeleteOptions = Parameters<DataOperations['deleteTask']>[1]

/** Of which occurrence of which series the change speaks. */
interface Occurrence {
  seriesId: string
  occurrenceAt: string
}

export type SeriesOperations<Item extends Task | CalendarEvent> = ReturnType<
  typeof createSeriesOperations<Item>
>

export function createSeriesOperations<Item extends Task | CalendarEvent>(
  core: StoreCore,
  needs: RepeatNeeds,
  kind: SeriesAdapter<Item>,
) {
  const {outbox, flush, refresh} = needs
  const access = createSeriesClient(core, flush, kind)
  const deletes = createSeriesDeleteOperations(core, needs, kind, access)
  const seriesIdOf = (item: Partial<Item> | undefined) => getTaskSeriesId(item as Partial<Task>)
  const today = () => new Date(core.now())

  /** The service's own record: a list or a page is no answer. */
  async function patch(path: string, buildBody: () => object): Promise<Item> {
    // A retry names the current time zone, which the body's clock times depend on.
    const send = sendOnce((path, options) =>
      core.request(path, {...options, body: JSON.stringify(buildBody())}),
    )
    const reply = await send(path, {method: 'PATCH'})
    if (!hasValidRemoteEntityId(reply)) throw new UserFacingError(dataCopy.errors.wrongObject)
    return normalizeTaskRecurrenceMetadata(reply as Task) as Item
  }

  /** The service gives the occurrence a record of its own, so this can't wait in the queue. */
  async function changeOccurrence(
    given: Partial<Item>,
    stored: Item | undefined,
    {seriesId, occurrenceAt}: Occurrence,
  ): Promise<Item> {
    const isCurrent = core.createFreshnessCheck()
    const change = core.ids.resolveIn(given)
    const known = core.ids.resolveIn(stored)
    const occurrence = await patch(occurrencePath(kind.collection, seriesId, occurrenceAt), () =>
      kind.buildOccurrencePatch(change, known, core.now()),
    )
    const own = kind.buildRecordPatch(change, occurrence, known)
    const latest = own
      ? await patch(`/${kind.collection}/${encodeURIComponent(occurrence.id)}`, () => own)
      : occurrence
    const reminders =
      change.reminders && (await kind.saveReminders?.(core, occurrence.id, change.reminders))

    const item = core.withSynced<Item>({
      ...occurrence,
      ...latest,
      seriesId: seriesIdOf(latest) ?? seriesIdOf(occurrence) ?? seriesId,
      occurrenceAt: latest.occurrenceAt ?? occurrence.occurrenceAt ?? occurrenceAt,
      isVirtual: false,
      ...kind.getToldFields(change, [occurrence, latest], known),
      ...(reminders && {reminders}),
    })
    if (isCurrent()) deletes.putOccurrence(item, seriesId, occurrenceAt)
    return item
  }

  /**
   * Once it has a record of its own, an occurrence no longer follows its series in what was changed of it, but
   * the one that was opened was meant as well. It goes first: a series that moves leaves its old days.
   */
  async function changeOpened(seriesId: string, {change, opened}: SeriesEdit<Item>) {
    const occurrenceAt = normalizeInstant(opened?.occurrenceAt)
    if (opened?.isVirtual !== false || !occurrenceAt) return
    const fields = omit(change, kind.ruleFields as readonly string[]) as Partial<Item>
    const said = Object.keys(fields).filter(name => !IDENTITY.includes(name))
    if (said.length === 0) return
    try {
      await changeOccurrence(fields, opened, {seriesId, occurrenceAt})
    } catch (error) {
      // Somebody has deleted this one.
      if (!isNotFoundError(error)) throw error
    }
  }

  /** Without what was deleted here and the service hasn't heard of yet: the series may leave those days. */
  function withOwnDeletes(
    {rule, occurrences}: RemoteSeries<Item>,
    seriesId: string,
  ): RemoteSeries<Item> {
    const {unanswered = []} = core.get().localSeriesTombstones
    const gone = unanswered.flatMap(one =>
      one.kind === kind.kind && one.seriesId === seriesId && one.occurrenceAt
        ? (access.findOccurrence(occurrences, one.occurrenceAt) ?? [])
        : [],
    )
    return {
      rule: gone.reduce((left, {occurrenceAt}) => excludeOccurrence(left, occurrenceAt), rule),
      occurrences: occurrences.filter(one => !gone.includes(one)),
    }
  }

  return {
    find: (id: string) => access.find(id),

    createSeries(item: Partial<Item>, rule: RecurringRule, told: AnalyticsProperties) {
      const id = core.createLocalId(kind.seriesKind)
      const workspace = item.workspace ?? findRecordWorkspace(item, core.get().workspaces)
      const made = kind.buildSeries(id, {...item, workspace}, rule, core.now())
      const {seriesPayload} = made
      const localOccurrences = made.localOccurrences.map(one => core.withLocalSync(one, 'local'))
      core.update(state => access.withItems(kind.merge(kind.itemsOf(state), localOccurrences)))
      outbox.enqueueChange(kind.seriesKind, 'create', id, {
        payload: {seriesPayload, localOccurrences},
      })
      core.deps.capture(`${kind.kind} created`, {
        ...told,
        is_recurring: true,
        has_workspace: workspaceIdOf(item) !== null,
        has_reminder: Boolean(seriesPayload.reminders?.length),
      })
      const {recurrence, ...fields} = seriesPayload
      return {...fields, ...recurrence, id}
    },

    /** Which occurrence the change is for; nothing for an ordinary record. */
    readOccurrence(change: Partial<Item>, stored: Item | undefined): Occurrence | null {
      if (getTaskSimpleRecurrenceValue({...stored, ...change} as Partial<Task>)) return null
      const seriesId = seriesIdOf(change) ?? seriesIdOf(stored)
      if (!seriesId && !change.occurrenceAt && !change.isVirtual && !stored?.isVirtual) return null
      const occurrenceAt = normalizeInstant(stored?.occurrenceAt ?? change.occurrenceAt)
      if (!seriesId || !occurrenceAt) throw new UserFacingError(kind.copy().occurrenceMissing)
      return {seriesId, occurrenceAt}
    },

    updateOccurrence: (
      change: Partial<Item>,
      stored: Item | undefined,
      {seriesId, occurrenceAt}: Occurrence,
    ): Promise<Item> =>
      access.inTurn(
        seriesId,
        async () => {
          core.assertCanEdit(stored, change)
          const confirmedId = await access.confirm(seriesId, change)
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
      const {seriesMissing, recurringInvalid} = kind.copy()
      if (!givenSeriesId) throw new UserFacingError(seriesMissing)
      if (!isValidRecurring(recurring)) throw new UserFacingError(recurringInvalid)
      core.assertWorkspaceCanEdit(workspaceIdOf(given))
      const opened = given.id ? access.find(given.id) : undefined
      const made = readSeriesEdit(kind, given, opened, shownAt, core.now())
      if (made.start || given.recurring) deletes.commitPendingOccurrenceDelete(givenSeriesId)
      const reply = await access.inTurn(givenSeriesId, async () => {
        const seriesId = await access.confirm(givenSeriesId, given)
        const edit = {...made, change: core.ids.resolveIn(given)}
        const openedAt = opened?.occurrenceAt ? [Date.parse(opened.occurrenceAt)] : []
        const known = await access.read(seriesId, [core.now(), ...openedAt])
        const series = withOwnDeletes(known, seriesId)
        // A series that is far from today has nothing to build on but what the editor says.
        const rule = series.rule
          ? applyEditToSeriesRule(kind, series.rule, series, edit, today())
          : recurring
        await changeOpened(seriesId, edit)
        const body = kind.buildSeriesPatch(edit.change, rule)
        const recurrence = {...body.recurrence, dtstart: rule.dtstart}
        return sendOnce(core.request)(seriesPath(kind.collection, seriesId), {
          method: 'PATCH',
          body: JSON.stringify({...body, recurrence}),
        })
      })
      await refresh[kind.refreshItems]()
      return reply
    },

    /** Asks what is meant, if need be. False for an ordinary record. */
    async deleteItem(item: Item, options: DeleteOptions): Promise<boolean> {
      if (!seriesIdOf(item) || !normalizeInstant(item.occurrenceAt)) return false
      const isCurrent = core.createFreshnessCheck()
      const scope =
        options?.scope ?? (await promptRecurringDeleteScope(kind.kind, core.deps.showAlert))
      if (!scope || !isCurrent()) return true
      // The lists may have been read anew while the question was open.
      const current = access.find(item.id) ?? core.ids.resolveIn(item)
      const seriesId = seriesIdOf(current)!
      if (scope === 'series') deletes.deleteSeries(current, seriesId)
      else deletes.deleteOccurrence(current, seriesId, normalizeInstant(current.occurrenceAt)!)
      return true
    },
  }
}

/** They say which occurrence is meant. */
const IDENTITY: readonly string[] = ['id', 'seriesId', 'occurrenceAt', 'isVirtual']
