import type {CalendarEvent, Workspace} from '@/data/types'
import type {EventEditorDraft, EventEditorPayload} from '../types'

export interface EventEditorSheetProps {
  /** Each time it turns true, the form is filled afresh. */
  visible: boolean
  /** The event to edit. */
  event?: CalendarEvent | null
  /** Fills a new event. */
  draft?: EventEditorDraft | null
  /** The day of a new event; a clock time other than midnight is taken as its start. */
  selectedDate: Date
  workspaces: readonly Workspace[]
  onClose: () => void
  onSubmit: (payload: EventEditorPayload) => Promise<unknown>
  /** Saves the whole series of an occurrence. */
  onSubmitSeries?: (payload: EventEditorPayload) => Promise<unknown>
  /** Without it there is no delete button. */
  onDelete?: (event: CalendarEvent) => unknown
  /** For a host that doesn't store what it gets yet. */
  saveLabel?: string
  /** Draws over the host's view, where a modal sheet can't stand. */
  inline?: boolean
}
