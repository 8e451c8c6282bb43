import type {CalendarEvent} from '@/data/types'
import {pickChangedFields} from '../pickChangedFields'
import type {EventEditorPayload} from '../types'

/** Converts the editor's result for the store. For a saved event, only changed fields are included. */
export const toEventChange = ({changes, ...fields}: EventEditorPayload): Partial<CalendarEvent> =>
  pickChangedFields(fields, changes)
