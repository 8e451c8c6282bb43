import {whenNeeded} from '@/ui/whenNeeded'

// Any screen may open an editor, and none needs one to stand.
export const TaskEditorSheet = whenNeeded(() => import('./task/TaskEditorSheet'), 'TaskEditorSheet')
export const EventEditorSheet = whenNeeded(
  () => import('./event/EventEditorSheet'),
  'EventEditorSheet',
)
