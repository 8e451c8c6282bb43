import {EventEditorSheet} from '@/editors/event/EventEditorSheet'
import {BookingLinkSheet} from '@/meetings/booking/BookingLinkSheet'
import {EventPreparationSheet} from '@/meetings/preparation/EventPreparationSheet'
import {CalendarFilterSheet} from './CalendarFilterSheet'
import {EventsSmartSearchSheet} from './search/EventsSmartSearchSheet'
import type {CalendarScreenModel} from './useCalendarScreen'

/** Everything that opens over the calendar. */
export function CalendarSheets({model}: {model: CalendarScreenModel}) {
  const {state, records, closePanel} = model
  const {panel, editor, preparedEvent} = state
  return (
    <>
      <EventEditorSheet
        visible={editor.isOpen}
        event={editor.event}
        draft={editor.draft}
        selectedDate={editor.date}
        workspaces={records.workspaces}
        onClose={model.closeEditor}
        onSubmit={model.submitEvent}
        onSubmitSeries={model.submitSeries}
        onDelete={model.deleteEdited}
      />
      <EventsSmartSearchSheet
        visible={panel === 'aiSearch'}
        initialQuery={state.aiQuery}
        events={records.events}
        workspaces={records.workspaces}
        onClose={() => closePanel('aiSearch')}
        onOpenEvent={model.openFoundEvent}
      />
      {preparedEvent && (
        <EventPreparationSheet visible event={preparedEvent} onClose={model.closePreparation} />
      )}
      <CalendarFilterSheet
        visible={panel === 'filters'}
        filters={state.filters}
        workspaces={records.workspaces}
        onChange={model.filter}
        onClose={() => closePanel('filters')}
      />
      <BookingLinkSheet
        visible={panel === 'bookingLinks'}
        onClose={() => closePanel('bookingLinks')}
      />
    </>
  )
}
