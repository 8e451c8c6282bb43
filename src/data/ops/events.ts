import {WordedError} from '@/auth/api/errors'
import type {DataOperations} from '../context'
import {dataCopy} from '../copy'
import {withoutAbsent} from '../model/changes'
import {mapOverviewEvents, rebuildTodayOverview, restoreEventToOverview} from '../model/overview'
import {touchesWorkspace, workspaceIdOf} from '../model/projectOf'
import {getEntityServerUpdatedAt} from '../model/syncState'
import {hasValidRemoteEntityId} from '../outbox/send'
import {
  buildEventReminderPayload,
  buildEventSeriesExclusionPatch,
  buildEventSeriesPatchPayload,
  buildEventSeriesPayload,
  buildOccurrencePatch,
  buildOrdinaryEventPatchPayload,
  buildOrdinaryEventPayload,
  getEventSeriesPatchPath,
  getOccurrencePatchPath,
  mergeEventsWithOccurrences,
  normalizeEventDateForApi,
  planEventReminderSync,
} from '../recurrence/events'
import {
  buildLocalEventSeriesOccurrences,
  retagLocalEventSeriesOccurrences,
} from '../recurrence/localOccurrences'
import {promptMissingEventSeriesDelete, promptRecurringDeleteScope} from '../recurrence/prompts'
import {
  getEventIdentity,
  getEventRecurringValue,
  getEventSeriesId,
  getEventSimpleRecurrenceValue,
  isEventSeriesOccurrence,
  isValidRecurring,
  normalizeEventRecurrenceMetadata,
  normalizeOccurrenceAt,
  shouldCreateEventSeries,
} from '../recurrence/rules'
import type {StoreCore} from '../store/core'
import type {Refresh} from '../sync/refresh'
import type {CalendarEvent, EventSeriesSummary, RecurringRule, Reminder, Workspace} from '../types'
import type {Deletes} from './deletes'
import {createRepeats, type RepeatNeeds} from './repeats'
import {sendNow} from './sendNow'

type EventOperations = Pick<
  DataOperations,
  'createEvent' | 'updateEventSeries' | 'updateEvent' | 'deleteEvent'
>

interface EventNeeds extends Omit<RepeatNeeds, keyof Refresh> {
  deletes: Deletes
  refresh: Refresh
}

export function createEventOperations(core: StoreCore, needs: EventNeeds): EventOperations {
  const {outbox, deletes, refresh} = needs
  const today = () => new Date(core.now())
  const findWorkspace = (id: string | null | undefined): Workspace | null =>
    core.get().workspaces.find(workspace => workspace.id === id) ?? null

  const repeats = createRepeats<CalendarEvent>(
    core,
    {...needs, ...refresh},
    {
      kind: 'event',
      collection: 'events',
      findIn: (events, id) => events.find(event => event.id === id),
      getSeriesId: getEventSeriesId,
      getRule: getEventRecurringValue,
      getIdentity: getEventIdentity,
      getStart({date, start, allDay}) {
        if (!date) return null
        const moment = new Date(normalizeEventDateForApi(date, start, core.now()))
        if (allDay) moment.setHours(0, 0, 0, 0)
        return moment
      },
      retag: retagLocalEventSeriesOccurrences,
      buildExclusionPatch: buildEventSeriesExclusionPatch,
      mapOverview: mapOverviewEvents,
      restoreToOverview: restoreEventToOverview,
      promptMissingSeries: () => promptMissingEventSeriesDelete(core.deps.showAlert),
      refresh: () => refresh.refreshEvents(),
      settingsMissing: () => dataCopy.toasts.repeatSettingsMissingCalendar,
      seriesNotDeleted: details => dataCopy.toasts.occurrencesNotDeletedEvent(details),
    },
  )

  function createSeries(input: Partial<CalendarEvent>, rule: RecurringRule): EventSeriesSummary {
    const id = core.createLocalId('eventSeries')
    const seriesPayload = buildEventSeriesPayload(input, rule)
    const workspace = input.workspace ?? findWorkspace(seriesPayload.workspaceId)
    const localOccurrences = buildLocalEventSeriesOccurrences({
      localSeriesId: id,
      seriesPayload,
      sourceEvent: {...input, workspace},
      now: core.now(),
    }).map(occurrence => core.withLocalSync(occurrence, 'local'))
    core.update(state => {
      const events = mergeEventsWithOccurrences(state.events, localOccurrences)
      return {events, todayOverview: rebuildTodayOverview(state, {events}, today())}
    })
    outbox.enqueueChange('eventSeries', 'create', id, {
      payload: {seriesPayload, localOccurrences},
    })
    core.deps.capture('event created', {
      event_type: seriesPayload.type,
      is_recurring: true,
      has_workspace: Boolean(seriesPayload.workspaceId),
      has_reminder: seriesPayload.reminders.length > 0,
    })
    const {recurrence, ...fields} = seriesPayload
    return {...fields, ...recurrence, id} as EventSeriesSummary
  }

  function updateOrdinaryEvent(
    change: Partial<CalendarEvent> & {id: string},
    stored: CalendarEvent | undefined,
  ): CalendarEvent {
    const id = stored?.id ?? change.id
    const payload = buildOrdinaryEventPatchPayload(change, core.now())
    core.assertCanEdit(stored, payload)
    const serverUpdatedAt = getEntityServerUpdatedAt(stored)
    const event = core.withLocalSync(
      normalizeEventRecurrenceMetadata({
        ...stored,
        ...payload,
        id,
        ...(touchesWorkspace(change) && {
          workspace:
            change.workspace === undefined ? findWorkspace(payload.workspaceId) : change.workspace,
        }),
        updatedAt: core.nowIso(),
        serverUpdatedAt,
      } as CalendarEvent),
      'local',
    )
    core.update(({events, todayOverview}) => ({
      events: events.map(one => (one.id === id ? {...one, ...event} : one)),
      // A change alone is no event to show.
      ...(stored && {todayOverview: restoreEventToOverview(todayOverview, event, today())}),
    }))
    outbox.enqueueChange('event', 'update', id, {
      payload,
      serverUpdatedAt,
      recordName: event.title,
    })
    return event
  }

  async function patchEvent(path: string, body: object): Promise<CalendarEvent> {
    const reply = await sendNow(core, 'PATCH', path, body)
    if (!hasValidRemoteEntityId(reply)) throw new WordedError(dataCopy.errors.wrongObject)
    return normalizeEventRecurrenceMetadata(reply as CalendarEvent)
  }

  /** Brings the reminders of an occurrence's own record in line, one request after another. */
  async function syncEventReminders(
    eventId: string,
    wanted: readonly Reminder[],
  ): Promise<Reminder[]> {
    const path = (id: string) => `/events-reminders/${encodeURIComponent(id)}`
    const reply = await sendNow(
      core,
      'GET',
      `/events-reminders/event/${encodeURIComponent(eventId)}`,
    )
    const existing = Array.isArray(reply) ? (reply as Reminder[]) : []
    const {deleteIds, upserts} = planEventReminderSync(existing, wanted)
    for (const id of deleteIds) await sendNow(core, 'DELETE', path(id))
    const kept: Reminder[] = []
    for (const {reminder, existingId} of upserts) {
      const saved = (
        existingId
          ? await sendNow(core, 'PATCH', path(existingId), buildEventReminderPayload(reminder))
          : await sendNow(
              core,
              'POST',
              '/events-reminders',
              buildEventReminderPayload(reminder, eventId),
            )
      ) as Reminder | undefined
      kept.push({...reminder, ...saved, id: saved?.id ?? existingId})
    }
    return kept
  }

  /** The service gives the occurrence a record of its own, so this can't wait in the queue. */
  async function updateOccurrence(
    given: Partial<CalendarEvent>,
    stored: CalendarEvent | undefined,
    localSeriesId: string,
    occurrenceAt: string,
  ): Promise<CalendarEvent> {
    core.assertCanEdit(stored, given)
    const isCurrent = core.guard()
    const seriesId = await repeats.confirmSeries(localSeriesId, given)
    const change = core.ids.resolveIn(given)
    const known = core.ids.resolveIn(stored)
    const occurrence = await patchEvent(
      getOccurrencePatchPath(seriesId, occurrenceAt),
      buildOccurrencePatch(change, core.now()),
    )

    const isMoved = touchesWorkspace(change)
    const attendees = change.attendees === undefined ? undefined : (change.attendees ?? [])
    const workspaceId = isMoved
      ? workspaceIdOf(change)
      : (workspaceIdOf(occurrence) ?? (known ? workspaceIdOf(known) : null))
    const {type} = change
    // An occurrence takes these only once it has a record of its own.
    const latest =
      isMoved || attendees || type
        ? await patchEvent(`/events/${encodeURIComponent(occurrence.id)}`, {
            workspaceId,
            ...(type && {type}),
            ...(workspaceId && attendees && {attendees}),
          })
        : occurrence
    const reminders =
      change.reminders === undefined
        ? latest.reminders
        : await syncEventReminders(occurrence.id, change.reminders ?? [])

    const event = core.withSynced<CalendarEvent>({
      ...occurrence,
      ...latest,
      seriesId: getEventSeriesId(latest) ?? getEventSeriesId(occurrence) ?? seriesId,
      occurrenceAt: latest.occurrenceAt ?? occurrence.occurrenceAt ?? occurrenceAt,
      recurring:
        occurrence.recurring ?? latest.recurring ?? change.recurring ?? known?.recurring ?? null,
      series: occurrence.series ?? latest.series ?? change.series ?? known?.series ?? null,
      isVirtual: false,
      ...(isMoved && {workspaceId, workspace: change.workspace ?? null}),
      ...(attendees && {attendees}),
      ...(reminders && {reminders}),
    })
    if (isCurrent()) repeats.putOccurrence(event, seriesId, occurrenceAt)
    return event
  }

  return {
    async createEvent(given) {
      core.requireAuthenticated()
      const input = withoutAbsent(given)
      const {recurring} = input
      if (recurring && !isValidRecurring(recurring)) {
        throw new WordedError(dataCopy.errors.eventRecurringInvalid)
      }
      core.assertWorkspaceCanEdit(workspaceIdOf(input))
      if (recurring && shouldCreateEventSeries(input)) return createSeries(input, recurring)

      const payload = buildOrdinaryEventPayload(input, core.now())
      const atClock = (time: unknown) => normalizeEventDateForApi(payload.date, time, core.now())
      const now = core.nowIso()
      const event = core.withLocalSync(
        normalizeEventRecurrenceMetadata({
          ...payload,
          id: core.createUuid(),
          start: atClock(payload.start),
          end: atClock(payload.end),
          workspace: findWorkspace(payload.workspaceId),
          createdAt: now,
          updatedAt: now,
          serverUpdatedAt: null,
        } as CalendarEvent),
        'local',
      )
      core.update(({events, todayOverview}) => ({
        events: [...events, event],
        todayOverview: restoreEventToOverview(todayOverview, event, today()),
      }))
      outbox.enqueueChange('event', 'create', event.id, {
        payload,
        serverUpdatedAt: null,
      })
      core.deps.capture('event created', {
        event_type: payload.type,
        is_recurring: false,
        has_workspace: Boolean(payload.workspaceId),
        has_reminder: Boolean(payload.reminders?.length),
        is_all_day: payload.allDay,
      })
      return event
    },

    async updateEvent(input) {
      core.requireAuthenticated()
      const change = withoutAbsent(input)
      const stored = repeats.find(change.id)
      const merged: Partial<CalendarEvent> = {...stored, ...change}
      const seriesId = getEventSeriesId(change) ?? getEventSeriesId(stored)
      const occurrenceAt = normalizeOccurrenceAt(stored?.occurrenceAt ?? change.occurrenceAt)
      const isRepeating =
        !getEventSimpleRecurrenceValue(merged) &&
        Boolean(seriesId || change.occurrenceAt || change.isVirtual || stored?.isVirtual)
      if (!isRepeating) return updateOrdinaryEvent(change, stored)
      if (!seriesId || !occurrenceAt) throw new WordedError(dataCopy.errors.eventOccurrenceMissing)
      return repeats.inTurn(seriesId, () =>
        updateOccurrence(change, stored, seriesId, occurrenceAt),
      )
    },

    async updateEventSeries(givenSeriesId, input, recurring) {
      core.requireAuthenticated()
      if (!givenSeriesId) throw new WordedError(dataCopy.errors.eventSeriesMissing)
      if (!isValidRecurring(recurring)) throw new WordedError(dataCopy.errors.eventRecurringInvalid)
      core.assertWorkspaceCanEdit(workspaceIdOf(input))
      const reply = await repeats.inTurn(givenSeriesId, async () => {
        const seriesId = await repeats.confirmSeries(givenSeriesId, input)
        const change = core.ids.resolveIn(withoutAbsent(input))
        const rule = repeats.getLatestRule(seriesId, change, recurring)
        const body = repeats.inSeriesZone(change, buildEventSeriesPatchPayload(change, rule))
        return sendNow(core, 'PATCH', getEventSeriesPatchPath(seriesId), body)
      })
      await refresh.refreshEvents()
      return reply
    },

    async deleteEvent(id, options) {
      core.requireAuthenticated()
      const event = repeats.find(id)
      if (!event) return
      core.assertCanEdit(event)
      if (!isEventSeriesOccurrence(event) || !normalizeOccurrenceAt(event.occurrenceAt)) {
        if (!event.isVirtual)
          return deletes.deleteRecord('event', event, dataCopy.toasts.eventDeleted)
        core.deps.showAlert(
          dataCopy.toasts.repeatDeleteUnavailable,
          dataCopy.toasts.eventRepeatMissing,
        )
        return
      }

      const isCurrent = core.guard()
      const scope =
        options?.scope ?? (await promptRecurringDeleteScope('event', core.deps.showAlert))
      if (!scope || !isCurrent()) return
      // The lists may have been read anew while the question was open.
      const current = repeats.find(event.id) ?? core.ids.resolveIn(event)
      const seriesId = getEventSeriesId(current)!
      if (scope === 'series') repeats.deleteSeries(current, seriesId)
      else {
        const occurrenceAt = normalizeOccurrenceAt(current.occurrenceAt)!
        repeats.deleteOccurrence(current, seriesId, occurrenceAt)
      }
    },
  }
}
