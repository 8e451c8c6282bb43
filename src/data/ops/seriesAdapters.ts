/** What repeating tasks and repeating events differ in. All that is done with a series stands in repeats.ts. */
import {getDeviceTimeZone} from '@/i18n/locale'
import {dataCopy} from '../copy'
import {changesWorkspace, workspaceIdOf} from '../model/recordWorkspace'
import {encodeDateOnlyFields} from '../recurrence/taskDay'
import {findTaskInTree} from '../model/taskTree'
import {convertInstantsToClockTimes} from '../recurrence/eventMoments'
import {
  buildEventSeriesExclusionPatch,
  buildEventSeriesPatchPayload,
  buildEventSeriesPayload,
  buildOccurrencePatch,
  getEventOccurrencesRangePath,
  mergeEventsWithOccurrences,
  normalizeEventDateForApi,
} from '../recurrence/events'
import {
  buildLocalEventSeriesOccurrences,
  buildLocalTaskSeriesOccurrences,
  retagLocalEventSeriesOccurrences,
  retagLocalTaskSeriesOccurrences,
} from '../recurrence/localOccurrences'
import {getEventIdentity, getTaskIdentity} from '../recurrence/rules'
import {
  buildTaskOccurrencePatch,
  buildTaskSeriesExclusionPatch,
  buildTaskSeriesPatchPayload,
  buildTaskSeriesPayload,
  getTaskOccurrencesRangePath,
  mergeTasksWithOccurrences,
  sanitizeOrdinaryTaskPayload,
  type TaskInput,
} from '../recurrence/tasks'
import {type DateOrTimestamp, parseDateOrNull} from '../recurrence/time'
import type {StoreCore, StoreState} from '../store/core'
import type {CalendarEvent, RecurringRule, Reminder, Task, Workspace} from '../types'
import {saveEventReminders} from './eventReminders'
import {remindersOfOccurrence} from './taskReminders'

export interface SeriesAdapter<Item extends Task | CalendarEvent> {
  kind: 'task' | 'event'
  collection: 'tasks' | 'events'
  seriesKind: 'taskSeries' | 'eventSeries'
  itemsOf: (state: StoreState) => readonly Item[]
  findIn: (items: readonly Item[], id: string) => Item | undefined
  getIdentity: (item: Item) => string
  merge: (items: readonly Item[], occurrences: readonly Item[]) => Item[]
  getOccurrencesPath: (now: DateOrTimestamp) => string
  refreshItems: 'refreshTasks' | 'refreshEvents'

  /** When it begins, or the device's midnight before it for one without a clock time. */
  getStart: (item: Partial<Item>, now: DateOrTimestamp) => Date | null
  /** It has a day and no clock time: the same day everywhere, and not the same moment. */
  isWholeDay: (item: Partial<Item>) => boolean
  /** What a series keeps of a change in its rule, and not in a field. */
  ruleFields: readonly (keyof Item)[]
  /** What is over stays in the calendar; of a task it would be to do again. */
  keepsPast: boolean
  /** The clock part of a rule's start for a whole day. */
  wholeDayClock: string

  /** What a new series is made of, and its occurrences until the service knows it. */
  buildSeries: (
    localSeriesId: string,
    item: Partial<Item>,
    rule: RecurringRule,
    now: DateOrTimestamp,
  ) => {
    seriesPayload: {reminders?: readonly object[]; recurrence: Required<RecurringRule>}
    localOccurrences: Item[]
  }
  /** The same as those of the series that the service has confirmed. */
  retag: (items: readonly Item[], from: string, to: string, rule: RecurringRule) => Item[]
  buildSeriesPatch: (
    change: Partial<Item>,
    rule: RecurringRule,
  ) => object & {recurrence: RecurringRule}
  buildExclusionPatch: (item: Item, occurrenceAt: string) => object | null
  buildOccurrencePatch: (
    change: Partial<Item>,
    known: Item | undefined,
    now: DateOrTimestamp,
  ) => object
  /** What only the occurrence's own record takes; nothing when the change holds none of it. */
  buildRecordPatch: (
    change: Partial<Item>,
    occurrence: Item,
    known: Item | undefined,
  ) => object | null
  /** Where these are records of their own. */
  saveReminders?: (
    core: StoreCore,
    id: string,
    reminders: readonly Reminder[],
  ) => Promise<Reminder[]>
  /** What the change says and the service's answer may not. */
  getToldFields: (
    change: Partial<Item>,
    answers: readonly Item[],
    known: Item | undefined,
  ) => object

  copy: () => {
    seriesMissing: string
    recurringInvalid: string
    occurrenceMissing: string
    settingsMissing: string
    seriesNotDeleted: (details: string) => string
  }
}

/** A rule starts at a time of the device's clock, so an instant has to become one. */
const onDeviceClock = (value: string | null | undefined) =>
  value && /T.*(?:Z|[+-]\d\d:?\d\d)$/i.test(value) ? parseDateOrNull(value) : value

const asSeriesInput = <Fields extends Partial<Task>>(task: Fields): TaskInput => ({
  ...task,
  ...('scheduledAt' in task && {scheduledAt: onDeviceClock(task.scheduledAt)}),
  ...('deadline' in task && {deadline: onDeviceClock(task.deadline)}),
})

export const changesAssignee = ({assigneeId, assignee}: Partial<Task>) =>
  assigneeId !== undefined || assignee !== undefined
export const assigneeIdOf = ({assigneeId, assignee}: Partial<Task>) =>
  assigneeId ?? assignee?.id ?? null

/** The project and the person that a change names. */
const placeIn = (change: {workspaceId?: string | null; workspace?: Workspace | null}) =>
  changesWorkspace(change) && {workspaceId: workspaceIdOf(change)}
const personIn = (change: Partial<Task>) =>
  changesAssignee(change) && {assigneeId: assigneeIdOf(change)}

export const taskSeriesAdapter: SeriesAdapter<Task> = {
  kind: 'task',
  collection: 'tasks',
  seriesKind: 'taskSeries',
  itemsOf: ({tasks}) => tasks,
  findIn: findTaskInTree,
  getIdentity: getTaskIdentity,
  merge: mergeTasksWithOccurrences,
  getOccurrencesPath: getTaskOccurrencesRangePath,
  refreshItems: 'refreshTasks',

  getStart: task => parseDateOrNull(task.scheduledAt ?? task.deadline),
  isWholeDay: task => !(task.scheduledAt ? task.scheduledHasTime : task.deadlineHasTime),
  ruleFields: ['scheduledAt', 'scheduledHasTime', 'deadline', 'deadlineHasTime', 'recurring'],
  keepsPast: false,
  wholeDayClock: 'T00:00:00',

  buildSeries(localSeriesId, task, rule, now) {
    const seriesPayload = buildTaskSeriesPayload(asSeriesInput(task), rule)
    const source = {localSeriesId, seriesPayload, sourceTask: task, now}
    return {seriesPayload, localOccurrences: buildLocalTaskSeriesOccurrences(source)}
  },
  retag: retagLocalTaskSeriesOccurrences,
  buildSeriesPatch: (change, rule) => buildTaskSeriesPatchPayload(asSeriesInput(change), rule),
  buildExclusionPatch: buildTaskSeriesExclusionPatch,
  // Only the change: what this device holds besides may be older than what the service has.
  buildOccurrencePatch: (change, known) =>
    buildTaskOccurrencePatch(encodeDateOnlyFields(change, known)),
  buildRecordPatch(change, _occurrence, known) {
    const {scheduledAt} = {...known, ...change}
    const fields = {
      ...(change.completedAt !== undefined && {completedAt: change.completedAt}),
      ...placeIn(change),
      ...personIn(change),
      ...(change.reminders !== undefined && {
        reminders: remindersOfOccurrence(change.reminders, scheduledAt),
      }),
    }
    return Object.keys(fields).length > 0 ? sanitizeOrdinaryTaskPayload(fields) : null
  },
  getToldFields(change, answers) {
    const [place, person] = [placeIn(change), personIn(change)]
    return {
      ...(place && {...place, workspace: change.workspace ?? null}),
      ...(person && {...person, assignee: change.assignee ?? null}),
      reminders: answers.findLast(({reminders}) => reminders)?.reminders,
    }
  },

  copy: () => ({
    seriesMissing: dataCopy.errors.taskSeriesMissing,
    recurringInvalid: dataCopy.errors.taskRecurringInvalid,
    occurrenceMissing: dataCopy.errors.taskOccurrenceMissing,
    settingsMissing: dataCopy.toasts.repeatSettingsMissingTasks,
    seriesNotDeleted: dataCopy.toasts.occurrencesNotDeletedTask,
  }),
}

export const eventSeriesAdapter: SeriesAdapter<CalendarEvent> = {
  kind: 'event',
  collection: 'events',
  seriesKind: 'eventSeries',
  itemsOf: ({events}) => events,
  findIn: (events, id) => events.find(event => event.id === id),
  getIdentity: getEventIdentity,
  merge: mergeEventsWithOccurrences,
  getOccurrencesPath: getEventOccurrencesRangePath,
  refreshItems: 'refreshEvents',

  getStart({date, start, allDay}, now) {
    if (!date) return null
    const moment = new Date(normalizeEventDateForApi(date, start, now))
    if (allDay) moment.setHours(0, 0, 0, 0)
    return moment
  },
  isWholeDay: ({start, allDay}) => allDay === true || start === '--:--',
  ruleFields: ['date', 'start', 'end', 'allDay', 'allDayEndDate', 'recurring'],
  keepsPast: true,
  wholeDayClock: '',

  buildSeries(localSeriesId, event, rule, now) {
    const seriesPayload = buildEventSeriesPayload(event, rule)
    const source = {localSeriesId, seriesPayload, sourceEvent: event, now}
    return {seriesPayload, localOccurrences: buildLocalEventSeriesOccurrences(source)}
  },
  retag: retagLocalEventSeriesOccurrences,
  buildSeriesPatch: buildEventSeriesPatchPayload,
  buildExclusionPatch: buildEventSeriesExclusionPatch,
  buildOccurrencePatch: (change, _known, now) =>
    convertInstantsToClockTimes(buildOccurrencePatch(change, now), getDeviceTimeZone()),
  buildRecordPatch(change, occurrence, known) {
    const {attendees, type} = change
    const place = placeIn(change)
    if (!place && attendees === undefined && !type) return null
    const workspaceId = place
      ? place.workspaceId
      : (workspaceIdOf(occurrence) ?? workspaceIdOf(known))
    return {
      workspaceId,
      ...(type && {type}),
      ...(workspaceId && attendees !== undefined && {attendees: attendees ?? []}),
    }
  },
  saveReminders: saveEventReminders,
  getToldFields(change, answers, known) {
    const place = placeIn(change)
    const said = [...answers, change, known]
    return {
      recurring: said.find(one => one?.recurring)?.recurring ?? null,
      series: said.find(one => one?.series)?.series ?? null,
      ...(place && {...place, workspace: change.workspace ?? null}),
      ...(change.attendees !== undefined && {attendees: change.attendees ?? []}),
    }
  },

  copy: () => ({
    seriesMissing: dataCopy.errors.eventSeriesMissing,
    recurringInvalid: dataCopy.errors.eventRecurringInvalid,
    occurrenceMissing: dataCopy.errors.eventOccurrenceMissing,
    settingsMissing: dataCopy.toasts.repeatSettingsMissingCalendar,
    seriesNotDeleted: dataCopy.toasts.occurrencesNotDeletedEvent,
  }),
}
