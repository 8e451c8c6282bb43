import type {Task} from '@/data/types'
import {pickChangedFields} from '../pickChangedFields'
import type {TaskEditorPayload} from '../types'

/** Converts the editor's result for the store. For a saved task, only changed fields are included. */
export const toTaskChange = ({
  changes,
  scheduledAt,
  deadline,
  ...fields
}: TaskEditorPayload): Partial<Task> =>
  pickChangedFields(
    {
      ...fields,
      scheduledAt: scheduledAt?.toISOString() ?? null,
      deadline: deadline?.toISOString() ?? null,
    },
    changes,
  )
