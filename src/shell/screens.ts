import {lazyComponent} from '@/ui/lazyComponent'

// Every screen but the first two: the router reads a route's file only when somebody goes there, and by
// then the screen has to be loaded.
export const ActivityScreen = lazyComponent(
  () => import('@/notifications/ActivityScreen'),
  'ActivityScreen',
)
export const AuthCallbackScreen = lazyComponent(
  () => import('@/auth/screens/AuthCallbackScreen'),
  'AuthCallbackScreen',
)
export const AuthScreen = lazyComponent(() => import('@/auth/screens/AuthScreen'), 'AuthScreen')
export const VerifyEmailScreen = lazyComponent(
  () => import('@/auth/screens/VerifyEmailScreen'),
  'VerifyEmailScreen',
)
export const AgentsScreen = lazyComponent(() => import('@/agents/AgentsScreen'), 'AgentsScreen')
export const AIScreen = lazyComponent(() => import('@/assistant/AIScreen'), 'AIScreen')
export const CalendarRoute = lazyComponent(
  () => import('@/calendar/CalendarRoute'),
  'CalendarRoute',
)
export const NotesScreen = lazyComponent(() => import('@/notes/NotesScreen'), 'NotesScreen')
export const WorkspacesScreen = lazyComponent(
  () => import('@/workspaces/WorkspacesScreen'),
  'WorkspacesScreen',
)
export const EditAgentRoute = lazyComponent(
  () => import('@/agents/EditAgentRoute'),
  'EditAgentRoute',
)
export const NewAgentRoute = lazyComponent(() => import('@/agents/NewAgentRoute'), 'NewAgentRoute')
export const PublicBookingRoute = lazyComponent(
  () => import('@/meetings/booking/PublicBookingRoute'),
  'PublicBookingRoute',
)
export const InviteLinkScreen = lazyComponent(
  () => import('@/note-editor/InviteLinkScreen'),
  'InviteLinkScreen',
)

// It comes with the first script, but would only be read when somebody goes there.
lazyComponent(() => import('@/tasks/TasksScreen'), 'TasksScreen')
