import type {ServiceModule} from '../types'
import {accountDeletion} from './accountDeletion'
import {agents} from './agents'
import {booking} from './booking'
import {callNotes} from './callNotes'
import {callPreparation} from './callPreparation'
import {changesSchema} from './changes'
import {chats} from './chats'
import {dayPlan} from './dayPlan'
import {dueReminders} from './dueReminders'
import {events} from './events'
import {googleCalendar} from './googleCalendar'
import {members} from './members'
import {nextSteps} from './nextSteps'
import {noteAi} from './noteAi'
import {noteCollaboration} from './noteCollaboration'
import {notes} from './notes'
import {noteSharing} from './noteSharing'
import {overview} from './overview'
import {projectManager} from './projectManager'
import {projectProposals} from './projectProposals'
import {remindersModule} from './reminders'
import {smartSearch} from './search'
import {series} from './series'
import {sync} from './sync'
import {recordsSchema} from './table'
import {taskHelp} from './taskHelp'
import {taskRuns} from './taskRuns'
import {tasks} from './tasks'
import {trash} from './trash'
import {workspaces} from './workspaces'
import {orphanedRecordsSchema} from './write'

/** Records and their synchronization. */
export const recordModules: readonly ServiceModule[] = [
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
