import {WordedError} from '@/auth/api/errors'
import type {DataOperations} from '../context'
import {dataCopy} from '../copy'
import {withoutAbsent} from '../model/changes'
import {projectOf, touchesWorkspace, workspaceIdOf} from '../model/projectOf'
import {getEntityServerUpdatedAt} from '../model/syncState'
import {keepMoments} from '../recurrence/eventMoments'
import {buildOrdinaryEventPatchPayload, buildOrdinaryEventPayload} from '../recurrence/events'
import {
  isValidRecurring,
  normalizeEventRecurrenceMetadata,
  shouldCreateEventSeries,
} from '../recurrence/rules'
import type {StoreCore} from '../store/core'
import {type CalendarEvent, type EventSeriesSummary, EventType, type Workspace} from '../types'
import type {Deletes} from './deletes'
import type {RepeatNeeds} from './repeatDeletes'
import {repeatingEvents} from './repeatingKinds'
import {createRepeats} from './repeats'

type EventOperations = Pick<
  DataOperations,
  'createEvent' | 'updateEventSeries' | 'updateEvent' | 'deleteEvent'
>

interface EventNeeds extends RepeatNeeds {
  deletes: Deletes
}

export function createEventOperations(core: StoreCore, needs: EventNeeds): EventOperations {
  const {outbox, deletes} = needs
  const findWorkspace = (workspaceId: string | null | undefined): Workspace | null =>
    projectOf({workspaceId}, core.get().workspaces)

  const repeats = createRepeats(core, needs, repeatingEvents)

  function updateOrdinaryEvent(
    change: Partial<CalendarEvent> & {id: string},
    stored: CalendarEvent | undefined,
  ): CalendarEvent {
    const id = stored?.id ?? change.id
    const payload = keepMoments(
      buildOrdinaryEventPatchPayload(change, core.now()),
      stored,
      core.now(),
    )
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
    core.update(({events}) => ({
      events: events.map(one => (one.id === id ? {...one, ...event} : one)),
    }))
    outbox.enqueueChange('event', 'update', id, {
      payload,
      serverUpdatedAt,
      recordName: event.title,
    })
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
      if (recurring && shouldCreateEventSeries(input)) {
        const told = {event_type: input.type ?? EventType.Event}
        return repeats.createSeries(input, recurring, told) as unknown as EventSeriesSummary
      }

      const sent = buildOrdinaryEventPayload(input, core.now())
      const payload = keepMoments(sent, undefined, core.now())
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
      const change = withoutAbsent(input)
      const stored = repeats.find(change.id)
      const occurrence = repeats.readOccurrence(change, stored)
      return occurrence
        ? repeats.updateOccurrence(keepMoments(change, stored, core.now()), stored, occurrence)
        : updateOrdinaryEvent(change, stored)
    },

    updateEventSeries: async (seriesId, change, recurring, shownAt) =>
      repeats.updateSeries(seriesId, withoutAbsent(change), recurring, shownAt),

    async deleteEvent(id, options) {
      core.requireAuthenticated()
      const event = repeats.find(id)
      if (!event) return
      core.assertCanEdit(event)
      if (await repeats.deleteItem(event, options)) return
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
