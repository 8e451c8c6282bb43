import type {CalendarEvent} from '@/data/types'
import {keepChanged} from '../keepChanged'
import type {EventEditorPayload} from '../types'

/** What the editor hands out, as the store takes it: of a saved event only what the user has changed. */
export const toEventChange = ({changes, ...fields}: EventEditorPayload): Partial<CalendarEvent> =>
  keepChanged(fields, changes)
