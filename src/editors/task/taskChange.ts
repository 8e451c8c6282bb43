import type {Task} from '@/data/types'
import {pickChangedFields} from '../pickChangedFields'
import type {TaskEditorPayload} from '../types'

/** What the editor hands out, as the store takes it: of a saved task only what the user has changed. */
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
