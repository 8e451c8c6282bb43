import {use} from 'react'
import {UserFacingError} from '@/auth/api/errors'
import {DataContext, useDataSelector} from '@/data/context'
import {isNotFoundError} from '@/data/flush/send'
import {getEventSeriesId} from '@/data/recurrence/rules'
import type {CalendarEvent} from '@/data/types'
import {runWithErrorAlert} from '@/editors/runWithErrorAlert'
import {toEventChange} from '@/editors/event/eventChange'
import {isRecordDeleted} from '@/editors/isRecordDeleted'
import {getRecreatedSeriesRule} from '@/editors/getRecreatedSeriesRule'
import type {EventEditorPayload} from '@/editors/types'
import {useSaveWithTutorialAction} from '@/onboarding/useCompleteTutorialAction'
import {calendarScreenCopy} from './copy'

/** Returns the fields to recreate an event that was deleted while its form was open. */
function getRecreatedEventFields(payload: EventEditorPayload): Partial<CalendarEvent> {
  const {id: _id, changes: _changes, recurring: _rule, ...whole} = payload
  return whole
}

/**
 * Event actions shared by all screens. The editor shows errors of a save itself; errors of a card's
 * actions are shown here as alerts.
 */
export function useEventEdits() {
  const store = use(DataContext)
  const createEvent = useSaveWithTutorialAction(
    'event',
    useDataSelector(data => data.createEvent),
  )
  const updateEvent = useDataSelector(data => data.updateEvent)
  const updateEventSeries = useDataSelector(data => data.updateEventSeries)
  const deleteEvent = useDataSelector(data => data.deleteEvent)
  return {
    deleteEvent,
    /** For the editor: creates an event or updates `event`. */
    save: async (event: CalendarEvent | null, payload: EventEditorPayload): Promise<unknown> => {
      const id = payload.id ?? event?.id
      const recreateEvent = () => createEvent(getRecreatedEventFields(payload))
      if (store && isRecordDeleted(store.get(), 'event', payload)) return recreateEvent()
      const change = toEventChange(payload)
      if (!id) return createEvent(change)
      try {
        return await updateEvent({...change, id})
      } catch (error) {
        // Only the service's 404 shows that an occurrence was deleted with its series.
        if (!getEventSeriesId(payload) || !isNotFoundError(error)) throw error
        return recreateEvent()
      }
    },
    /** For the editor: updates all occurrences of the series that `event` belongs to. */
    saveSeries: async (event: CalendarEvent | null, payload: EventEditorPayload) => {
      const seriesId = getEventSeriesId(payload) ?? getEventSeriesId(event)
      if (!seriesId || !payload.recurring)
        throw new UserFacingError(calendarScreenCopy.seriesMissing)
      const change = toEventChange(payload)
      const {recurring, shownAt} = payload
      try {
        await updateEventSeries(seriesId, change, recurring, shownAt)
      } catch (error) {
        if (!isNotFoundError(error)) throw error
        await createEvent({
          ...getRecreatedEventFields(payload),
          recurring: getRecreatedSeriesRule({...payload, recurring}),
        })
      }
    },
    /**
     * Deletes an event, with the option to undo. For an occurrence, first asks which ones to
     * delete.
     */
    remove: ({id}: CalendarEvent) => void runWithErrorAlert(() => deleteEvent(id), 'deleteFailed'),
  }
}
