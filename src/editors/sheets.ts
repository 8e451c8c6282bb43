import {lazyComponent} from '@/ui/lazyComponent'

// Any screen may open an editor, and none needs one to stand.
export const TaskEditorSheet = lazyComponent(
  () => import('./task/TaskEditorSheet'),
  'TaskEditorSheet',
)
export const EventEditorSheet = lazyComponent(
  () => import('./event/EventEditorSheet'),
  'EventEditorSheet',
)
