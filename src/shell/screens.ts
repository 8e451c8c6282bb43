import {lazyComponent} from '@/ui/lazyComponent'

// All screens except Today and Tasks are loaded lazily. The router evaluates a route's file only on
// navigation, so this module registers them for preloading.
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

// Registered for preloading: it is part of the first script, but its module would be evaluated only on
// navigation.
lazyComponent(() => import('@/tasks/TasksScreen'), 'TasksScreen')
