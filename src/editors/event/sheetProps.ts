import type {CalendarEvent, Workspace} from '@/data/types'
import type {EventEditorDraft, EventEditorPayload} from '../types'

export interface EventEditorSheetProps {
  /** The form is filled each time this becomes true. */
  visible: boolean
  /** The event to edit. */
  event?: CalendarEvent | null
  /** Values with which the form of a new event is filled. */
  draft?: EventEditorDraft | null
  /** The day of a new event; a clock time other than midnight is taken as its start. */
  selectedDate: Date
  workspaces: readonly Workspace[]
  onClose: () => void
  onSubmit: (payload: EventEditorPayload) => Promise<unknown>
  /** Saves the whole series of an occurrence. */
  onSubmitSeries?: (payload: EventEditorPayload) => Promise<unknown>
  /** If undefined, the event editor has no delete button. */
  onDelete?: (event: CalendarEvent) => unknown
  /** For a parent that doesn't save the result yet, such as a list of drafts. */
  saveLabel?: string
  /** Renders inside the parent's view instead of a modal sheet. */
  inline?: boolean
}
