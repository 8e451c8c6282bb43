import {lazyComponent} from '@/ui/lazyComponent'

// Loaded lazily, because every screen can open an editor but none needs it for its first render.
export const TaskEditorSheet = lazyComponent(
  () => import('./task/TaskEditorSheet'),
  'TaskEditorSheet',
)
export const EventEditorSheet = lazyComponent(
  () => import('./event/EventEditorSheet'),
  'EventEditorSheet',
)
