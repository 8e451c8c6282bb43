import type {Task} from '@/data/types'
import type {TaskEditorPayload} from '../types'

/** They say which task is meant. */
const IDENTITY: readonly (keyof TaskEditorPayload)[] = [
  'id',
  'seriesId',
  'occurrenceAt',
  'isVirtual',
]

/** What the editor hands out, as the store takes it: of a saved task only what the user has changed. */
export function toTaskChange({changes, ...payload}: TaskEditorPayload): Partial<Task> {
  const {scheduledAt, deadline} = payload
  const all = {
    ...payload,
    scheduledAt: scheduledAt?.toISOString() ?? null,
    deadline: deadline?.toISOString() ?? null,
  }
  if (!changes) return all
  const names = [...IDENTITY, ...changes] as (keyof typeof all)[]
  return Object.fromEntries(names.filter(name => name in all).map(name => [name, all[name]]))
}
