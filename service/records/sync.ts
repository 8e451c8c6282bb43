/**
 * Sends connecting devices the changes they missed, or a full snapshot if they are new or were offline for
 * too long.
 */
import type {ServiceModule, ServiceContext} from '../types'
import {objectOrEmpty} from '../payload'
import {requireReadableRecord} from './access'
import {getChangesSince, getCurrentCursor} from './changes'
import {todayPlan} from './dayPlan'
import {listEvents} from './events'
import {listNotes} from './notes'
import {todayOverview} from './overview'
import {listWorkspaceRecords} from './table'
import {advanceDueTaskRuns} from './taskRuns'
import {listTasks} from './tasks'
import {instantToLocalDate} from './time'
import {createRecordSerializers} from './recordSerializers'
import {listWorkspaces} from './workspaces'

function appSnapshot(context: ServiceContext) {
  const today = instantToLocalDate(context.timeZone, context.now())
  return {
    tasks: listTasks(context),
    notes: listNotes(context),
    events: listEvents(context),
    workspaces: listWorkspaces(context),
    todayOverview: todayOverview(context, today),
    todayPlan: todayPlan(context, today),
    cursor: getCurrentCursor(context, context.userId),
  }
}

export const sync: ServiceModule = {
  routes: [],
  socket: {
    'app:join'({connection, ...context}, payload) {
      advanceDueTaskRuns(context)
      const missed = getChangesSince(context, objectOrEmpty(payload).cursor)
      connection.send(
        'app:snapshot',
        // Devices don't store the day plan, so each start needs it.
        missed
          ? {
              changes: missed.changes,
              cursor: missed.cursor,
              todayPlan: todayPlan(context, instantToLocalDate(context.timeZone, context.now())),
            }
          : appSnapshot(context),
      )
    },
    'sync:getChanges'({connection, ...context}, payload) {
      const missed = getChangesSince(context, objectOrEmpty(payload).cursor)
      if (!missed) return connection.send('app:snapshot', appSnapshot(context))
      const {changes, cursor, hasSeries} = missed
      // Devices reload occurrences only after a snapshot.
      connection.send(hasSeries ? 'app:snapshot' : 'sync:changes', {changes, cursor})
    },
    'workspace:join'({connection, ...context}, payload) {
      const workspace = requireReadableRecord(
        context,
        'workspace',
        String(objectOrEmpty(payload).workspaceId),
      )
      const serializers = createRecordSerializers(context)
      const content = listWorkspaceRecords(context.db, workspace.id)
      const listOf = (kind: 'task' | 'event' | 'note') =>
        content.filter(record => record.kind === kind).map(serializers[kind])
      connection.send('workspace:snapshot', {
        workspace: serializers.workspace(workspace),
        tasks: listOf('task'),
        events: listOf('event'),
        notes: listOf('note'),
        cursor: getCurrentCursor(context, context.userId),
      })
    },
  },
}
