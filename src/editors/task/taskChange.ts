import type {Task} from '@/data/types'
import type {TaskEditorPayload} from '../types'

/** What the editor hands out, as the store takes it. */
export const toTaskChange = ({
  scheduledAt,
  deadline,
  ...fields
}: TaskEditorPayload): Partial<Task> => ({
  ...fields,
  scheduledAt: scheduledAt?.toISOString() ?? null,
  deadline: deadline?.toISOString() ?? null,
})
