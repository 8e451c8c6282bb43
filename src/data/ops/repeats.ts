/**
 * What repeating tasks and repeating events have in common. Their occurrences and series are changed on
 * the service directly; only a series that was made here waits in the queue like any new record.
 */
import {ApiError, WordedError} from '@/auth/api/errors'
import {isSameDay, startOfDay} from '@/i18n/dates'
import {dataCopy} from '../copy'
import {workspaceIdOf} from '../model/projectOf'
import {insertAt} from '../model/records'
import {getEntityServerUpdatedAt, isLocalId, toServerUpdatedAt} from '../model/syncState'
import type {OutboxFlush} from '../outbox/flush'
import type {Outbox} from '../outbox/queue'
import {getDeleteFailureDetails, isNotFoundError} from '../outbox/send'
import {readVirtualId} from '../recurrence/localOccurrences'
import {seriesPath} from '../recurrence/payloads'
import {normalizeInstant} from '../recurrence/time'
import {addLocalSeriesTombstone, commitTaskSeriesDelete} from '../recurrence/tombstones'
import {fromDeviceDays, moveRule} from '../recurrence/zones'
import type {StoreCore, StoreState} from '../store/core'
import type {Refresh} from '../sync/refresh'
import type {CalendarEvent, RecurringRule, Task, TodayOverview} from '../types'
import {sendNow} from './sendNow'
import type {UndoDeletes} from './undo'

/** What they differ in. */
interface RepeatingKind<Item extends Task | CalendarEvent> {
  kind: 'task' | 'event'
  collection: 'tasks' | 'events'
  findIn: (items: readonly Item[], id: string) => Item | undefined
  getSeriesId: (item: Item) => string | null
  getRule: (item: Item) => RecurringRule | null
  getIdentity: (item: Item) => string
  /** When it begins, or the device's midnight before it for one without a clock time. */
  getStart: (item: Partial<Item>) => Date | null
  /** The occurrences made here, as those of the series that the service has confirmed. */
  retag: (items: readonly Item[], from: string, to: string, rule: RecurringRule) => Item[]
  buildExclusionPatch: (item: Item, occurrenceAt: string) => object | null
  mapOverview: (overview: TodayOverview, change: (items: Item[]) => Item[]) => TodayOverview
  restoreToOverview: (overview: TodayOverview, item: Item, now: Date) => TodayOverview
  promptMissingSeries: () => Promise<boolean>
  refresh: () => Promise<void>
  settingsMissing: () => string
  seriesNotDeleted: (details: string) => string
}

export interface Repeats<Item> {
  /** The record with that id; also by the one that an occurrence had before it got another. */
  find: (id: string) => Item | undefined
  /**
   * The service's id of the series, once it has one and so has the project that the change names; fails
   * without a connection to give them one.
   */
  confirmSeries: (seriesId: string, change?: Partial<Task | CalendarEvent>) => Promise<string>
  /**
   * What this device sends of one series goes one after the other: an answer that got lost is asked for
   * again, and would put an older change over a newer one. A delete needs the record that a change
   * before it may have given its occurrence.
   */
  inTurn: <Result>(seriesId: string, send: () => Promise<Result>) => Promise<Result>
  /** Puts the service's record in the place of every copy of that occurrence. */
  putOccurrence: (item: Item, seriesId: string, occurrenceAt: string) => void
  /**
   * The rule for a change to the whole series. The caller's copy is as old as its form: where the change
   * leaves the rule alone, it is the one that another device may have chosen since.
   */
  getLatestRule: (seriesId: string, change: Partial<Item>, rule: RecurringRule) => RecurringRule
  /**
   * The body of a change to the whole series, which an editor made from one occurrence and on the
   * device's clock, with the rule as the series has to keep it in its own zone.
   */
  inSeriesZone: <Body extends {recurrence: Required<RecurringRule>}>(
    change: Partial<Item>,
    body: Body,
  ) => Body
  deleteOccurrence: (item: Item, seriesId: string, occurrenceAt: string) => void
  deleteSeries: (item: Item, seriesId: string) => void
}

/** An occurrence that was deleted here. */
interface Removed<Item> {
  seriesId: string
  occurrenceAt: string
  /** The record that the service holds of it, when it has one. */
  stored?: Item
  /** Its series is told to leave it out. */
  isLeftOut?: boolean
  /** The service's time from which on the series leaves it out. */
  leftOutAt?: string
}

export interface RepeatNeeds extends Pick<Refresh, 'refreshRecurringOccurrences'> {
  outbox: Outbox
  flush: OutboxFlush
  undo: UndoDeletes
}

export function createRepeats<Item extends Task | CalendarEvent>(
  core: StoreCore,
  {outbox, flush, undo, refreshRecurringOccurrences}: RepeatNeeds,
  traits: RepeatingKind<Item>,
): Repeats<Item> {
  const {kind, collection, getSeriesId, getRule, mapOverview} = traits
  const itemsOf = (state: StoreState) =>
    state[collection] as readonly (Task | CalendarEvent)[] as Item[]
  const withItems = (items: Item[]): Partial<StoreState> => ({[collection]: items})

  function shownIn(overview: TodayOverview): Item[] {
    const shown: Item[] = []
    mapOverview(overview, items => {
      shown.push(...items)
      return items
    })
    return shown
  }

  const isOfSeries = (item: Item, seriesId: string | null) =>
    core.ids.resolve(getSeriesId(item)) === core.ids.resolve(seriesId)
  const isOccurrence = (item: Item, seriesId: string, occurrenceAt: string) =>
    isOfSeries(item, seriesId) && normalizeInstant(item.occurrenceAt) === occurrenceAt

  function find(id: string): Item | undefined {
    const state = core.get()
    const items = itemsOf(state)
    const found = traits.findIn(items, id) ?? traits.findIn(shownIn(state.todayOverview), id)
    const named = found ? null : readVirtualId(id)
    if (!named) return found
    const {seriesId, occurrenceAt} = named
    const ofSeries = [...items, ...shownIn(state.todayOverview)].filter(item =>
      isOfSeries(item, seriesId),
    )
    // Another device may have moved the whole series to another hour while this one was open.
    const isThatDay = (item: Item) =>
      isSameDay(new Date(item.occurrenceAt ?? ''), new Date(occurrenceAt))
    return (
      ofSeries.find(item => isOccurrence(item, seriesId, occurrenceAt)) ?? ofSeries.find(isThatDay)
    )
  }

  const remove = (isGone: (item: Item) => boolean) => {
    const keep = (items: Item[]) => items.filter(item => !isGone(item))
    core.update(state => ({
      ...withItems(keep(itemsOf(state))),
      todayOverview: mapOverview(state.todayOverview, keep),
    }))
  }

  /** The series may have been confirmed since these occurrences were taken out of the lists. */
  function underCurrentSeries(items: Item[], seriesId: string): Item[] {
    const currentId = core.ids.resolve(seriesId)
    const rule = items[0] && getRule(items[0])
    return currentId === seriesId || !rule ? items : traits.retag(items, seriesId, currentId, rule)
  }

  const putBackInOverview = (overview: TodayOverview, items: readonly Item[]) => {
    const now = new Date(core.now())
    return items.reduce((shown, item) => traits.restoreToOverview(shown, item, now), overview)
  }

  // Every exclusion sends the whole rule, so each has to know those before it.
  const removed = new Set<Removed<Item>>()
  const underWay = new Set<{seriesId: string; end: Promise<unknown>}>()
  let exclusionsUnderWay = 0
  core.onReset(() => removed.clear())

  const findRule = (seriesId: string) => {
    const item = itemsOf(core.get()).find(other => isOfSeries(other, seriesId) && getRule(other))
    return item ? getRule(item) : null
  }

  /** Without the occurrences deleted here or elsewhere, which the given rule may not know of yet. */
  function leaveOutDeleted(seriesId: string, rule: RecurringRule): RecurringRule {
    const deletedHere = [...removed]
      .filter(one => one.isLeftOut && core.ids.resolve(one.seriesId) === core.ids.resolve(seriesId))
      .map(({occurrenceAt}) => occurrenceAt)
    const known = [rule, findRule(seriesId)].flatMap(one => one?.exDates ?? [])
    return {...rule, exDates: [...new Set([...known, ...deletedHere])]}
  }

  const getLatestRule: Repeats<Item>['getLatestRule'] = (seriesId, change, rule) => {
    const isChosen = change.recurring !== undefined || traits.getStart(change) !== null
    return leaveOutDeleted(seriesId, (isChosen ? null : findRule(seriesId)) ?? rule)
  }

  /** Where the series stands: its first occurrence from today on that isn't done. */
  function findNextTime(seriesId: string | null) {
    const today = startOfDay(new Date(core.now())).toISOString()
    return itemsOf(core.get())
      .filter(item => isOfSeries(item, seriesId) && !('completedAt' in item && item.completedAt))
      .map(item => normalizeInstant(item.occurrenceAt) ?? '')
      .filter(at => at >= today)
      .toSorted()[0]
  }

  const inSeriesZone: Repeats<Item>['inSeriesZone'] = (change, body) => {
    const start = traits.getStart(change)
    if (!start) return body
    const recurrence = fromDeviceDays(body.recurrence, start)
    const opened = change.id ? find(change.id) : undefined
    const rule = opened && getRule(opened)
    const before = opened && traits.getStart(opened)
    const next = opened && findNextTime(getSeriesId(opened))
    if (!rule || !before || !next) return {...body, recurrence}
    const moved = moveRule(rule, {before, after: start, first: new Date(next)})
    const isOnlyMoved =
      moved.rrule === recurrence.rrule && (moved.rrule !== rule.rrule || isSameDay(before, start))
    // Begun anew with the opened one, the series would lose those that come before it.
    const dtstart = moved.dtstart.slice(0, recurrence.dtstart.length)
    return {...body, recurrence: isOnlyMoved ? {...recurrence, dtstart} : recurrence}
  }

  async function confirmSeries(seriesId: string, change: Partial<Task | CalendarEvent> = {}) {
    const isCurrent = core.guard()
    const workspaceId = workspaceIdOf(change)
    if (workspaceId) await flush.confirmId(workspaceId)
    const id = await flush.confirmId(seriesId)
    // Whoever is signed in by now must not change this account's series.
    if (!isCurrent()) throw new WordedError(dataCopy.auth.signInToEdit)
    return id
  }

  const inTurn: Repeats<Item>['inTurn'] = (seriesId, send) => {
    const isCurrent = core.guard()
    const earlier = [...underWay].filter(
      one => core.ids.resolve(one.seriesId) === core.ids.resolve(seriesId),
    )
    const result = Promise.allSettled(earlier.map(({end}) => end)).then(() => {
      if (!isCurrent()) throw new WordedError(dataCopy.auth.signInToEdit)
      return send()
    })
    const own = {seriesId, end: result}
    underWay.add(own)
    const leave = () => void underWay.delete(own)
    result.then(leave, leave)
    return result
  }

  async function exclude(item: Item, gone: Removed<Item>) {
    const {occurrenceAt} = gone
    const seriesId = await confirmSeries(gone.seriesId)
    gone.isLeftOut = true
    const listed = itemsOf(core.get())
    // The series may have been changed since the occurrence was taken out of the list.
    const rule = leaveOutDeleted(seriesId, findRule(seriesId) ?? getRule(item)!)
    const patch = traits.buildExclusionPatch({...item, recurring: rule}, occurrenceAt)
    const stored = [...listed, ...(gone.stored ? [gone.stored] : [])].filter(
      other => other.isVirtual === false && isOccurrence(other, seriesId, occurrenceAt),
    )
    try {
      const reply = await sendNow(core, 'PATCH', seriesPath(collection, seriesId), patch!)
      const {updatedAt} = (reply ?? {}) as {updatedAt?: unknown}
      gone.leftOutAt = toServerUpdatedAt(updatedAt) ?? core.nowIso()
      for (const id of new Set(stored.map(other => other.id))) await deleteStored(id)
    } catch (error) {
      // The whole series was deleted elsewhere, and the occurrence with it.
      if (!isNotFoundError(error)) throw error
    }
  }

  function excludeInTurn(item: Item, gone: Removed<Item>) {
    exclusionsUnderWay += 1
    return inTurn(gone.seriesId, () => exclude(item, gone)).finally(() => {
      exclusionsUnderWay -= 1
    })
  }

  /** A record that came of a change whose answer got lost is known only once a list brings it. */
  function deleteLeftRecords() {
    if (removed.size === 0) return
    const isLeft = (item: Item) => {
      if (item.isVirtual !== false) return false
      const changedAt = Date.parse(getEntityServerUpdatedAt(item) ?? '')
      return [...removed].some(
        ({seriesId, occurrenceAt, leftOutAt}) =>
          // Whoever changed it later wants it to be there.
          changedAt < Date.parse(leftOutAt ?? '') && isOccurrence(item, seriesId, occurrenceAt),
      )
    }
    const left = itemsOf(core.get()).filter(isLeft)
    if (left.length === 0) return
    remove(isLeft)
    for (const {id} of left) deleteStored(id).catch(() => {})
  }
  core.watch(() => [itemsOf(core.get())], deleteLeftRecords)

  /** Perhaps only the answer got lost, and what is back on the screen is gone on the service. */
  function checkAfter(failure: unknown) {
    if (failure instanceof ApiError) return
    core.later(0, () => void refreshRecurringOccurrences())
  }

  async function deleteStored(id: string) {
    const mark = core.confirmed.mark()
    try {
      await sendNow(core, 'DELETE', `/${collection}/${encodeURIComponent(id)}`)
    } catch (error) {
      // Already gone is what was asked for; the connection may have said so where the answer got lost.
      if (!isNotFoundError(error) && !core.confirmed.isGoneSince(kind, id, mark)) throw error
    }
  }

  return {
    find,

    putOccurrence(item, seriesId, occurrenceAt) {
      // Another device's later change has arrived before this answer.
      if (core.confirmed.isOutdated(kind, item.id, item.updatedAt)) return
      core.confirmed.confirmWrite(kind, item.id, item.updatedAt)
      for (const gone of removed) {
        if (isOccurrence(item, gone.seriesId, gone.occurrenceAt)) gone.stored = item
      }
      const isThis = (other: Item) => isOccurrence(other, seriesId, occurrenceAt)
      const {todayOverview} = core.get()
      // It was deleted while the service was still answering.
      if (![...itemsOf(core.get()), ...shownIn(todayOverview)].some(isThis)) return
      core.update(state => {
        let current = item
        const items = itemsOf(state).map(other => {
          if (!isThis(other)) return other
          current = {...other, ...item}
          // The reply says nothing of subtasks.
          if ('subtasks' in other) Object.assign(current, {subtasks: other.subtasks})
          return current
        })
        const overview = mapOverview(state.todayOverview, shown =>
          shown.filter(other => !isThis(other)),
        )
        return {...withItems(items), todayOverview: putBackInOverview(overview, [current])}
      })
    },

    confirmSeries,
    getLatestRule,
    inSeriesZone,

    inTurn,

    deleteOccurrence(item, seriesId, occurrenceAt) {
      if (!traits.buildExclusionPatch(item, occurrenceAt)) {
        core.deps.showAlert(dataCopy.toasts.repeatDeleteFailed, traits.settingsMissing())
        return
      }
      const isThis = (other: Item) => isOccurrence(other, seriesId, occurrenceAt)
      const position = itemsOf(core.get()).findIndex(isThis)
      const mark = core.confirmed.mark()
      remove(isThis)
      const gone: Removed<Item> = {seriesId, occurrenceAt}
      if (item.isVirtual === false) gone.stored = item
      removed.add(gone)

      undo.scheduleUndoDelete({
        kind,
        entityId: item.id,
        isGone: record => isThis(record as Item),
        message: dataCopy.toasts.repeatDeleted,
        async commit() {
          const isCurrent = core.guard()
          try {
            await excludeInTurn(item, gone)
          } catch (error) {
            // The whole series was deleted here before the service knew it.
            if (core.get().localSeriesTombstones[kind].seriesIds.includes(seriesId)) return
            checkAfter(error)
            throw new WordedError(dataCopy.toasts.repeatNotDeleted(getDeleteFailureDetails(error)))
          }
          if (!isCurrent()) return
          core.confirmed.confirmDelete(kind, item.id)
          // A list read meanwhile may have brought it back.
          remove(isThis)
          // The service still lists the occurrences whose turn comes next.
          if (exclusionsUnderWay === 0) await traits.refresh().catch(() => {})
        },
        restore() {
          removed.delete(gone)
          const current = gone.stored ?? underCurrentSeries([item], seriesId)[0] ?? item
          // It was deleted elsewhere too.
          if (core.confirmed.isGoneSince(kind, current.id, mark)) return
          core.update(state => {
            const items = itemsOf(state)
            return {
              ...(!items.some(isThis) && withItems(insertAt(items, position, current))),
              todayOverview: putBackInOverview(state.todayOverview, [
                items.find(isThis) ?? current,
              ]),
            }
          })
        },
      })
    },

    deleteSeries(item, seriesId) {
      const isGone = (other: Item) => isOfSeries(other, seriesId)
      const state = core.get()
      const listed = itemsOf(state).filter(isGone)
      const shown = shownIn(state.todayOverview).filter(isGone)
      const ids = [...new Set([item, ...listed, ...shown].map(({id}) => id))]
      const mark = core.confirmed.mark()
      remove(isGone)

      function forget(id: string) {
        core.setTombstones(addLocalSeriesTombstone(core.get().localSeriesTombstones, kind, id, ids))
        outbox.removeSeriesOutboxItems(kind, id, ids)
      }
      undo.scheduleUndoDelete({
        kind,
        entityId: item.id,
        isGone: record => isGone(record as Item),
        message: dataCopy.toasts.allOccurrencesDeleted,
        async commit() {
          const id = core.ids.resolve(seriesId)
          if (isLocalId(id)) return forget(id)
          const isCurrent = core.guard()
          const outcome = await commitTaskSeriesDelete({
            async deleteRemote() {
              await sendNow(core, 'DELETE', seriesPath(collection, id))
              if (!isCurrent()) return
              for (const entityId of ids) core.confirmed.confirmDelete(kind, entityId)
              // A list read meanwhile may have brought some of them back.
              remove(isGone)
            },
            isNotFound: isNotFoundError,
            promptMissingLocalCopy: traits.promptMissingSeries,
            refresh: traits.refresh,
            logFailure: () => {},
            createFailure(error) {
              checkAfter(error)
              return new WordedError(traits.seriesNotDeleted(getDeleteFailureDetails(error)))
            },
          })
          if (outcome === 'deletedLocally' && isCurrent()) forget(id)
          return outcome
        },
        restore() {
          // The service may have told that some are gone, and only its answer got lost.
          const isThere = ({id}: Item) => !core.confirmed.isGoneSince(kind, id, mark)
          const back = underCurrentSeries(listed, seriesId).filter(isThere)
          const known = new Set(itemsOf(core.get()).map(traits.getIdentity))
          const missing = back.filter(one => !known.has(traits.getIdentity(one)))
          core.update(current => {
            const items = [...itemsOf(current), ...missing]
            const also = underCurrentSeries(shown, seriesId).filter(isThere)
            return {
              ...withItems(items),
              todayOverview: putBackInOverview(current.todayOverview, [
                ...also,
                ...items.filter(isGone),
              ]),
            }
          })
        },
      })
    },
  }
}
