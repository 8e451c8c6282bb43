/** What a device gets when it connects: what it missed, or whole lists when it is new or was away too long. */
import type {ServiceModule, ServiceContext} from '../types'
import {objectOrEmpty} from '../payload'
import {requireReadableRecord} from './access'
import {changesSince, cursorOf} from './changes'
import {todayPlan} from './dayPlan'
import {listEvents} from './events'
import {listNotes} from './notes'
import {todayOverview} from './overview'
import {recordsInWorkspace} from './table'
import {advanceRuns} from './taskRuns'
import {listTasks} from './tasks'
import {localDay} from './time'
import {createRecordSerializers} from './recordSerializers'
import {listWorkspaces} from './workspaces'

function appSnapshot(tools: ServiceContext) {
  const today = localDay(tools.timeZone, tools.now())
  return {
    tasks: listTasks(tools),
    notes: listNotes(tools),
    events: listEvents(tools),
    workspaces: listWorkspaces(tools),
    todayOverview: todayOverview(tools, today),
    todayPlan: todayPlan(tools, today),
    cursor: cursorOf(tools, tools.userId),
  }
}

export const sync: ServiceModule = {
  routes: [],
  socket: {
    'app:join'({connection, ...tools}, payload) {
      advanceRuns(tools)
      const missed = changesSince(tools, objectOrEmpty(payload).cursor)
      connection.send(
        'app:snapshot',
        // No device keeps the day plan, so each start needs it.
        missed
          ? {
              changes: missed.changes,
              cursor: missed.cursor,
              todayPlan: todayPlan(tools, localDay(tools.timeZone, tools.now())),
            }
          : appSnapshot(tools),
      )
    },
    'sync:getChanges'({connection, ...tools}, payload) {
      const missed = changesSince(tools, objectOrEmpty(payload).cursor)
      if (!missed) return connection.send('app:snapshot', appSnapshot(tools))
      const {changes, cursor, hasSeries} = missed
      // Only a snapshot makes a device read the occurrences again.
      connection.send(hasSeries ? 'app:snapshot' : 'sync:changes', {changes, cursor})
    },
    'workspace:join'({connection, ...tools}, payload) {
      const workspace = requireReadableRecord(
        tools,
        'workspace',
        String(objectOrEmpty(payload).workspaceId),
      )
      const views = createRecordSerializers(tools)
      const content = recordsInWorkspace(tools.db, workspace.id)
      const listOf = (kind: 'task' | 'event' | 'note') =>
        content.filter(record => record.kind === kind).map(views[kind])
      connection.send('workspace:snapshot', {
        workspace: views.workspace(workspace),
        tasks: listOf('task'),
        events: listOf('event'),
        notes: listOf('note'),
        cursor: cursorOf(tools, tools.userId),
      })
    },
  },
}
