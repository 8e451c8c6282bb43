import {EventEditorSheet} from '@/editors/sheets'
import {lazyComponent} from '@/ui/lazyComponent'
import type {CalendarScreenModel} from './useCalendarScreen'

const BookingLinkSheet = lazyComponent(
  () => import('@/meetings/booking/BookingLinkSheet'),
  'BookingLinkSheet',
)
const CalendarFilterSheet = lazyComponent(
  () => import('./CalendarFilterSheet'),
  'CalendarFilterSheet',
)
const EventPreparationSheet = lazyComponent(
  () => import('@/meetings/preparation/EventPreparationSheet'),
  'EventPreparationSheet',
)
const EventsSmartSearchSheet = lazyComponent(
  () => import('./EventsSmartSearchSheet'),
  'EventsSmartSearchSheet',
)

/** The sheets that the calendar can open. */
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
        onChange={model.setFilters}
        onClose={() => closePanel('filters')}
      />
      <BookingLinkSheet
        visible={panel === 'bookingLinks'}
        onClose={() => closePanel('bookingLinks')}
      />
    </>
  )
}
