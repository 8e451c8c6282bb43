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

/** Whoever saves an event that somebody has deleted meanwhile wants it to be there, with what was typed. */
function getRecreatedEventFields(payload: EventEditorPayload): Partial<CalendarEvent> {
  const {id: _id, changes: _changes, recurring: _rule, ...whole} = payload
  return whole
}

/**
 * What is done with an event, on every screen that shows one. The editor tells its user itself why a
 * save failed; a card has nobody waiting, so its failures are told here.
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
    /** For the editor: a new event, or a change of `event`. */
    save: async (event: CalendarEvent | null, payload: EventEditorPayload): Promise<unknown> => {
      const id = payload.id ?? event?.id
      const recreateEvent = () => createEvent(getRecreatedEventFields(payload))
      if (store && isRecordDeleted(store.get(), 'event', payload)) return recreateEvent()
      const change = toEventChange(payload)
      if (!id) return createEvent(change)
      try {
        return await updateEvent({...change, id})
      } catch (error) {
        // Only the service can tell that an occurrence went with its series.
        if (!getEventSeriesId(payload) || !isNotFoundError(error)) throw error
        return recreateEvent()
      }
    },
    /** For the editor: all occurrences of the series that `event` belongs to. */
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
    /** Asks for the scope at an occurrence, and can be undone for a while. */
    remove: ({id}: CalendarEvent) => void runWithErrorAlert(() => deleteEvent(id), 'deleteFailed'),
  }
}
