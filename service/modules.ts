import {accountLinking} from './accounts/linking'
import {profile} from './accounts/profile'
import {providerSignIn} from './accounts/providers'
import {registration} from './accounts/registration'
import {security} from './accounts/security'
import {accounts} from './accounts/sessions'
import {activity} from './activity'
import {feedback} from './feedback'
import {rateLimits} from './rateLimits'
import {media} from './media'
import {notifications} from './notifications'
import {onboarding} from './onboarding'
import {accountDeletion} from './records/accountDeletion'
import {agents} from './records/agents'
import {booking} from './records/booking'
import {callNotes} from './records/callNotes'
import {callPreparation} from './records/callPreparation'
import {changesSchema} from './records/changes'
import {chats} from './records/chats'
import {dayPlan} from './records/dayPlan'
import {dueReminders} from './records/dueReminders'
import {events} from './records/events'
import {googleCalendar} from './records/googleCalendar'
import {members} from './records/members'
import {nextSteps} from './records/nextSteps'
import {noteAi} from './records/noteAi'
import {noteCollaboration} from './records/noteCollaboration'
import {notes} from './records/notes'
import {noteSharing} from './records/noteSharing'
import {overview} from './records/overview'
import {projectManager} from './records/projectManager'
import {projectProposals} from './records/projectProposals'
import {remindersModule} from './records/reminders'
import {smartSearch} from './records/search'
import {series} from './records/series'
import {sync} from './records/sync'
import {recordsSchema} from './records/table'
import {taskHelp} from './records/taskHelp'
import {taskRuns} from './records/taskRuns'
import {tasks} from './records/tasks'
import {trash} from './records/trash'
import {workspaces} from './records/workspaces'
import {orphanedRecordsSchema} from './records/write'
import {speech} from './speech/tokens'
import type {ServiceModule} from './types'

/** All modules of the service. */
export const serviceModules: readonly ServiceModule[] = [
  accounts,
  registration,
  profile,
  security,
  providerSignIn,
  accountLinking,
  rateLimits,
  feedback,
  onboarding,
  notifications,
  activity,
  speech,
  media,
  {schema: recordsSchema + changesSchema + orphanedRecordsSchema, routes: []},
  tasks,
  events,
  series,
  remindersModule,
  dueReminders,
  booking,
  callNotes,
  callPreparation,
  googleCalendar,
  notes,
  noteSharing,
  noteCollaboration,
  noteAi,
  workspaces,
  projectProposals,
  members,
  overview,
  dayPlan,
  nextSteps,
  agents,
  taskRuns,
  taskHelp,
  chats,
  projectManager,
  smartSearch,
  trash,
  sync,
  accountDeletion,
]
