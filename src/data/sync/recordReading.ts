import {WordedError} from '@/auth/api/errors'
import {dataCopy} from '../copy'
import {mapOverviewTasks} from '../model/overview'
import {recordsOf} from '../model/recordTypes'
import {canonicalizeTaskHierarchy, findTaskInTree, replaceTaskInTaskTree} from '../model/taskTree'
import {isSameRecord} from '../outbox/queue'
import {
  normalizeEventRecurrenceMetadata,
  normalizeTaskRecurrenceMetadata,
} from '../recurrence/rules'
import {isLocallyDeletedTaskSeries} from '../recurrence/tombstones'
import type {StoreCore} from '../store/core'
import type {Listed, Refresh} from '../store/parts'
import type {CalendarEvent, Task} from '../types'
import {isGeneratedEventOccurrence} from './listed'

interface ReadingNeeds {
  /** Says later whether an answer may still be shown. */
  guardReading: () => () => boolean
  /** Call this before asking the service. */
  listNow: () => Listed
}

/** Reads a single record that something names, and keeps it among the others. */
export function createRecordReading(
  core: StoreCore,
  {guardReading, listNow}: ReadingNeeds,
): Pick<Refresh, 'refreshEvent' | 'refreshTask'> {
  return {
    async refreshEvent(eventId) {
      core.requireAuthenticated()
      const isCurrent = guardReading()
      const listed = listNow()
      const reply = await core.request(`/events/${encodeURIComponent(eventId)}`)
      const read = recordsOf<CalendarEvent>('event', [reply])[0]
      if (!read) throw new WordedError(dataCopy.errors.wrongObject)
      const event = normalizeEventRecurrenceMetadata(read)
      if (isCurrent()) {
        core.update(state => {
          const others = state.events.filter(
            one => one.id !== event.id && !isGeneratedEventOccurrence(one),
          )
          return {events: listed.events(state, [...others, event])}
        })
      }
      return event
    },

    async refreshTask(taskId) {
      core.requireAuthenticated()
      const isCurrent = guardReading()
      const listed = listNow()
      const reply = await core.request(`/tasks/${encodeURIComponent(taskId)}`)
      const read = recordsOf<Task>('task', [reply])[0]
      if (!read) throw new WordedError(dataCopy.errors.wrongObject)
      const task = normalizeTaskRecurrenceMetadata(read)
      if (!isCurrent() || isLocallyDeletedTaskSeries(task, core.get().localSeriesTombstones)) {
        return task
      }
      core.update(state => {
        const held = findTaskInTree(state.tasks, task.id)
        const own = state.outbox.filter(item =>
          isSameRecord(item, {kind: 'task', localId: task.id}),
        )
        const [current] = listed.tasks(
          {...state, tasks: held ? [held] : [], outbox: own},
          // The reply says nothing of subtasks.
          [{...task, subtasks: task.subtasks ?? held?.subtasks}],
          [],
        )
        if (!current) return {}
        return {
          tasks: held
            ? replaceTaskInTaskTree(state.tasks, task.id, current)
            : canonicalizeTaskHierarchy([...state.tasks, current]),
          todayOverview: mapOverviewTasks(state.todayOverview, list =>
            findTaskInTree(list, task.id) ? replaceTaskInTaskTree(list, task.id, current) : list,
          ),
        }
      })
      return task
    },
  }
}
