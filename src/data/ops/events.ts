import {UserFacingError} from '@/auth/api/errors'
import type {DataOperations} from '../context'
import {dataCopy} from '../copy'
import {omitUndefined} from '../model/changes'
import {findRecordWorkspace, changesWorkspace, workspaceIdOf} from '../model/recordWorkspace'
import {getEntityServerUpdatedAt} from '../model/syncState'
import {convertEventTimesToInstants} from '../recurrence/eventMoments'
import {buildOrdinaryEventPatchPayload, buildOrdinaryEventPayload} from '../recurrence/events'
import {getPreviousRemindersAndAttendees} from '../recurrence/rebaseLists'
import {withMovedReminders} from '../recurrence/reminderTimes'
import {
  isValidRecurring,
  normalizeEventRecurrenceMetadata,
  shouldCreateEventSeries,
} from '../recurrence/rules'
import type {StoreCore} from '../store/core'
import {type CalendarEvent, type EventSeriesSummary, EventType, type Workspace} from '../types'
import type {DeleteOperations} from './deletes'
import type {SeriesDependencies} from './seriesDeleteOperations'
import {eventSeriesAdapter} from './seriesAdapters'
import {createSeriesOperations} from './seriesOperations'

type EventOperations = Pick<
  DataOperations,
  'createEvent' | 'updateEventSeries' | 'updateEvent' | 'deleteEvent'
>

interface EventDependencies extends SeriesDependencies {
  deletes: DeleteOperations
}

export function createEventOperations(
  core: StoreCore,
  dependencies: EventDependencies,
): EventOperations {
  const {outbox, deletes} = dependencies
  const findWorkspace = (workspaceId: string | null | undefined): Workspace | null =>
    findRecordWorkspace({workspaceId}, core.get().workspaces)

  const seriesOperations = createSeriesOperations(core, dependencies, eventSeriesAdapter)

  function updateOrdinaryEvent(
    change: Partial<CalendarEvent> & {id: string},
    stored: CalendarEvent | undefined,
  ): CalendarEvent {
    const id = stored?.id ?? change.id
    const payload = withMovedReminders(
      'event',
      convertEventTimesToInstants(
        buildOrdinaryEventPatchPayload(change, core.now()),
        stored,
        core.now(),
      ),
      stored,
    )
    core.assertCanEdit(stored, payload)
    const serverUpdatedAt = getEntityServerUpdatedAt(stored)
    const event = core.withLocalSync(
      normalizeEventRecurrenceMetadata({
        ...stored,
        ...payload,
        id,
        ...(changesWorkspace(change) && {
          workspace:
            change.workspace === undefined ? findWorkspace(payload.workspaceId) : change.workspace,
        }),
        updatedAt: core.nowIso(),
        serverUpdatedAt,
      } as CalendarEvent),
      'local',
    )
    core.update(({events}) => ({
      events: events.map(one => (one.id === id ? {...one, ...event} : one)),
    }))
    outbox.enqueueChange('event', 'update', id, {
      payload,
      listsBefore: stored && getPreviousRemindersAndAttendees(payload, stored),
      serverUpdatedAt,
      recordName: event.title,
    })
    return event
  }

  return {
    async createEvent(given) {
      core.requireAuthenticated()
      const input = omitUndefined(given)
      const {recurring} = input
      if (recurring && !isValidRecurring(recurring)) {
        throw new UserFacingError(dataCopy.errors.eventRecurringInvalid)
      }
      core.assertWorkspaceCanEdit(workspaceIdOf(input))
      if (recurring && shouldCreateEventSeries(input)) {
        const analyticsProperties = {event_type: input.type ?? EventType.Event}
        return seriesOperations.createSeries(
          input,
          recurring,
          analyticsProperties,
        ) as unknown as EventSeriesSummary
      }

      const clockTimePayload = buildOrdinaryEventPayload(input, core.now())
      const payload = convertEventTimesToInstants(clockTimePayload, undefined, core.now())
      const now = core.nowIso()
      const event = core.withLocalSync(
        normalizeEventRecurrenceMetadata({
          ...payload,
          id: core.createUuid(),
          workspace: findWorkspace(payload.workspaceId),
          createdAt: now,
          updatedAt: now,
          serverUpdatedAt: null,
        } as CalendarEvent),
        'local',
      )
      core.update(({events}) => ({events: [...events, event]}))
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
      const change = omitUndefined(input)
      const stored = seriesOperations.find(change.id)
      const occurrence = seriesOperations.readOccurrence(change, stored)
      return occurrence
        ? seriesOperations.updateOccurrence(
            withMovedReminders(
              'event',
              convertEventTimesToInstants(change, stored, core.now()),
              stored,
            ),
            stored,
            occurrence,
          )
        : updateOrdinaryEvent(change, stored)
    },

    updateEventSeries: async (seriesId, change, recurring, shownAt) =>
      seriesOperations.updateSeries(seriesId, omitUndefined(change), recurring, shownAt),

    async deleteEvent(id, options) {
      core.requireAuthenticated()
      const event = seriesOperations.find(id)
      if (!event) return
      core.assertCanEdit(event)
      if (await seriesOperations.deleteItem(event, options)) return
      if (!event.isVirtual) {
        return deletes.deleteRecord('event', event, dataCopy.toasts.eventDeleted)
      }
      core.deps.showAlert(
        dataCopy.toasts.repeatDeleteUnavailable,
        dataCopy.toasts.eventRepeatMissing,
      )
    },
  }
}
