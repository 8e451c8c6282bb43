import {whenNeeded} from '@/ui/whenNeeded'

// Every screen but the first two: the router reads a route's file only when somebody goes there, and by
// then the screen has to be loaded.
export const ActivityScreen = whenNeeded(
  () => import('@/notifications/ActivityScreen'),
  'ActivityScreen',
)
export const AuthCallbackScreen = whenNeeded(
  () => import('@/auth/screens/AuthCallbackScreen'),
  'AuthCallbackScreen',
)
export const AuthScreen = whenNeeded(() => import('@/auth/screens/AuthScreen'), 'AuthScreen')
export const VerifyEmailScreen = whenNeeded(
  () => import('@/auth/screens/VerifyEmailScreen'),
  'VerifyEmailScreen',
)
export const AgentsScreen = whenNeeded(() => import('@/agents/AgentsScreen'), 'AgentsScreen')
export const AIScreen = whenNeeded(() => import('@/assistant/AIScreen'), 'AIScreen')
export const CalendarRoute = whenNeeded(() => import('@/calendar/CalendarRoute'), 'CalendarRoute')
export const NotesScreen = whenNeeded(() => import('@/notes/NotesScreen'), 'NotesScreen')
export const WorkspacesScreen = whenNeeded(
  () => import('@/workspaces/WorkspacesScreen'),
  'WorkspacesScreen',
)
export const EditAgentRoute = whenNeeded(() => import('@/agents/EditAgentRoute'), 'EditAgentRoute')
export const NewAgentRoute = whenNeeded(() => import('@/agents/NewAgentRoute'), 'NewAgentRoute')
export const PublicBookingRoute = whenNeeded(
  () => import('@/meetings/booking/PublicBookingRoute'),
  'PublicBookingRoute',
)
export const InviteLinkScreen = whenNeeded(
  () => import('@/note-editor/InviteLinkScreen'),
  'InviteLinkScreen',
)

// It comes with the first script, but would only be read when somebody goes there.
whenNeeded(() => import('@/tasks/TasksScreen'), 'TasksScreen')
