import type {CalendarEvent} from '@/data/types'
import {pickChangedFields} from '../pickChangedFields'
import type {EventEditorPayload} from '../types'

/** What the editor hands out, as the store takes it: of a saved event only what the user has changed. */
export const toEventChange = ({changes, ...fields}: EventEditorPayload): Partial<CalendarEvent> =>
  pickChangedFields(fields, changes)
