/** The differences between series of tasks and of events. seriesOperations.ts contains the common code. */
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
  changesAssignee,
  getAssigneeId,
  getTaskOccurrencesRangePath,
  mergeTasksWithOccurrences,
  sanitizeOrdinaryTaskPayload,
  type TaskInput,
} from '../recurrence/tasks'
import {type DateOrTimestamp, parseDateOrNull} from '../recurrence/time'
import type {StoreCore, StoreState} from '../store/core'
import type {CalendarEvent, RecurringRule, Reminder, Task, Workspace} from '../types'
import {saveEventReminders} from './eventReminders'
import {getOccurrenceReminders} from './taskReminders'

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

  /** Returns the start, or local midnight for an item without a time. */
  getStart: (item: Partial<Item>, now: DateOrTimestamp) => Date | null
  /** True for an item without a time: it has the same day in every time zone. */
  isAllDay: (item: Partial<Item>) => boolean
  /** Fields that a series stores in its recurrence rule. */
  ruleFields: readonly (keyof Item)[]
  /**
   * True if past occurrences stay when the series is moved: past events remain in the calendar, but past
   * tasks would become overdue.
   */
  keepsPast: boolean
  /** The time part of `dtstart` in an all-day series. */
  allDayTime: string

  /** Builds the request for a new series and its local occurrences. */
  buildSeries: (
    localSeriesId: string,
    item: Partial<Item>,
    rule: RecurringRule,
    now: DateOrTimestamp,
  ) => {
    seriesPayload: {reminders?: readonly object[]; recurrence: Required<RecurringRule>}
    localOccurrences: Item[]
  }
  /** Replaces the local series ID of the occurrences with the service's ID. */
  replaceSeriesId: (items: readonly Item[], from: string, to: string, rule: RecurringRule) => Item[]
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
  /** Returns the changed fields that are saved with the occurrence's own record; null if there are none. */
  buildRecordPatch: (
    change: Partial<Item>,
    occurrence: Item,
    known: Item | undefined,
  ) => object | null
  /** Defined if the service stores reminders separately. */
  saveReminders?: (
    core: StoreCore,
    id: string,
    reminders: readonly Reminder[],
  ) => Promise<Reminder[]>
  /** Returns changed fields that the service's responses may omit. */
  getFieldsMissingInResponse: (
    change: Partial<Item>,
    responses: readonly [occurrence: Item, latest: Item],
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

/** Converts instants to a `Date`, because `dtstart` is a local time. */
const toLocalTime = (value: string | null | undefined) =>
  value && /T.*(?:Z|[+-]\d\d:?\d\d)$/i.test(value) ? parseDateOrNull(value) : value

const asSeriesInput = <Fields extends Partial<Task>>(task: Fields): TaskInput => ({
  ...task,
  ...('scheduledAt' in task && {scheduledAt: toLocalTime(task.scheduledAt)}),
  ...('deadline' in task && {deadline: toLocalTime(task.deadline)}),
})

/** Return the workspace and the assignee if the change contains them. */
const getWorkspaceChange = (change: {workspaceId?: string | null; workspace?: Workspace | null}) =>
  changesWorkspace(change) && {workspaceId: workspaceIdOf(change)}
const getAssigneeChange = (change: Partial<Task>) =>
  changesAssignee(change) && {assigneeId: getAssigneeId(change)}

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
  isAllDay: task => !(task.scheduledAt ? task.scheduledHasTime : task.deadlineHasTime),
  ruleFields: ['scheduledAt', 'scheduledHasTime', 'deadline', 'deadlineHasTime', 'recurring'],
  keepsPast: false,
  allDayTime: 'T00:00:00',

  buildSeries(localSeriesId, task, rule, now) {
    const seriesPayload = buildTaskSeriesPayload(asSeriesInput(task), rule)
    const source = {localSeriesId, seriesPayload, sourceTask: task, now}
    return {seriesPayload, localOccurrences: buildLocalTaskSeriesOccurrences(source)}
  },
  replaceSeriesId: retagLocalTaskSeriesOccurrences,
  buildSeriesPatch: (change, rule) => buildTaskSeriesPatchPayload(asSeriesInput(change), rule),
  buildExclusionPatch: buildTaskSeriesExclusionPatch,
  // Sends only the changed fields, because the store's other values may be outdated.
  buildOccurrencePatch: (change, known) =>
    buildTaskOccurrencePatch(encodeDateOnlyFields(change, known)),
  buildRecordPatch(change, _occurrence, known) {
    const {scheduledAt} = {...known, ...change}
    const fields = {
      ...(change.completedAt !== undefined && {completedAt: change.completedAt}),
      ...getWorkspaceChange(change),
      ...getAssigneeChange(change),
      ...(change.reminders !== undefined && {
        reminders: getOccurrenceReminders(change.reminders, scheduledAt),
      }),
    }
    return Object.keys(fields).length > 0 ? sanitizeOrdinaryTaskPayload(fields) : null
  },
  getFieldsMissingInResponse(change, [, latest]) {
    const [workspaceChange, assigneeChange] = [
      getWorkspaceChange(change),
      getAssigneeChange(change),
    ]
    return {
      ...(workspaceChange && {...workspaceChange, workspace: change.workspace ?? null}),
      ...(assigneeChange && {...assigneeChange, assignee: change.assignee ?? null}),
      ...(change.reminders && !latest.reminders && {reminders: change.reminders}),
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
  isAllDay: ({start, allDay}) => allDay === true || start === '--:--',
  ruleFields: ['date', 'start', 'end', 'allDay', 'allDayEndDate', 'recurring'],
  keepsPast: true,
  allDayTime: '',

  buildSeries(localSeriesId, event, rule, now) {
    const seriesPayload = buildEventSeriesPayload(event, rule)
    const source = {localSeriesId, seriesPayload, sourceEvent: event, now}
    return {seriesPayload, localOccurrences: buildLocalEventSeriesOccurrences(source)}
  },
  replaceSeriesId: retagLocalEventSeriesOccurrences,
  buildSeriesPatch: buildEventSeriesPatchPayload,
  buildExclusionPatch: buildEventSeriesExclusionPatch,
  buildOccurrencePatch: (change, _known, now) =>
    convertInstantsToClockTimes(buildOccurrencePatch(change, now), getDeviceTimeZone()),
  buildRecordPatch(change, occurrence, known) {
    const {attendees, type} = change
    const workspaceChange = getWorkspaceChange(change)
    if (!workspaceChange && attendees === undefined && !type) return null
    const workspaceId = workspaceChange
      ? workspaceChange.workspaceId
      : (workspaceIdOf(occurrence) ?? workspaceIdOf(known))
    return {
      workspaceId,
      ...(type && {type}),
      ...(workspaceId && attendees !== undefined && {attendees: attendees ?? []}),
    }
  },
  saveReminders: saveEventReminders,
  getFieldsMissingInResponse(change, responses, known) {
    const workspaceChange = getWorkspaceChange(change)
    const sources = [...responses, change, known]
    return {
      recurring: sources.find(one => one?.recurring)?.recurring ?? null,
      series: sources.find(one => one?.series)?.series ?? null,
      ...(workspaceChange && {...workspaceChange, workspace: change.workspace ?? null}),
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
