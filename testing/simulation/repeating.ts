/** Operations on series of tasks and events, with the values that the editors pass to the store. */
import {isLocalId} from '@/data/model/syncState'
import type {CalendarEvent, RecurringRule, Task} from '@/data/types'
import {toEventChange} from '@/editors/event/eventChange'
import {buildEventPayload} from '@/editors/event/eventPayload'
import {fillEventForm} from '@/editors/event/eventForm'
import {eventFormReducer} from '@/editors/event/eventFormReducer'
import {fillTaskForm} from '@/editors/task/taskForm'
import {taskFormReducer} from '@/editors/task/taskFormReducer'
import {toTaskChange} from '@/editors/task/taskChange'
import {buildTaskPayload} from '@/editors/task/taskPayload'
import {toLocalDateInput} from '@/i18n/dates'
import {DAY_MS} from '@/i18n/units'
import type {Device} from './device'
import {getRecordName, type Values} from './consistencyChecker'
import {
  pickWeighted,
  createUniqueFutureTime,
  type Operation,
  pickRandom,
  type Scene,
  pickWorkspaceId,
} from './scene'

/**
 * Creates series of tasks or events, then renames, moves, completes or deletes single occurrences
 * or whole series. Operations pick an occurrence from the device's lists, and several create a
 * weekly series if none is suitable, so later operations have something to work on. A series is
 * known to the checker by its description, which serves as its label, and a single occurrence by
 * its record name. Changes go through `requestChange`, which doesn't wait for the response,
 * whereas creates and deletes are awaited.
 */
const ZONE = 'Europe/Berlin'
/**
 * `changeSameSeries` waits twice this long, 130 seconds, before it reconnects the other device.
 */
const MAX_RESPONSE_MS = 65_000

type Occurrence = Task | CalendarEvent

/**
 * Gives 2 to 5 occurrences: a draw of 0.9 makes 3.6, cut to 3, and so a count of 5.
 */
const createDailyRule = ({random}: Scene) => `FREQ=DAILY;COUNT=${2 + Math.floor(random() * 4)}`

/** Weekly rules with the weekday of their first occurrence, Sunday being 0. */
const WEEKLY: readonly (readonly [rrule: string, weekday: number])[] = [
  ['FREQ=WEEKLY;BYDAY=MO,TH;COUNT=12', 1],
  ['FREQ=WEEKLY;BYDAY=WE;COUNT=9', 3],
  ['FREQ=WEEKLY;COUNT=8', 2],
  ['FREQ=WEEKLY;INTERVAL=2;COUNT=6', 5],
]

async function create(scene: Scene, rrule: string, start: number) {
  const {device, checker, random} = scene
  // The UTC day, which is why `createWeekly` also computes its weekday in UTC.
  const day = new Date(start).toISOString().slice(0, 10)
  const recurring: RecurringRule = {
    rrule,
    dtstart: `${day}T11:00:00`,
    timezone: ZONE,
    exDates: [],
  }
  // The label stays the same when the title changes, so later operations can still name the series
  // by it.
  const description = checker.newValue('label')
  // The same moment as 11:00 in Berlin while its offset is one hour, as in winter.
  const scheduledAt = `${day}T10:00:00.000Z`
  const isTask = random() < 0.5
  const title = checker.newValue(isTask ? 'task' : 'event')
  checker.recordChange(device.name, description, {title})
  const fields = {title, description, recurring, workspaceId: pickWorkspaceId(scene)}
  if (isTask) await device.data.createTask({...fields, scheduledAt, scheduledHasTime: true})
  else {
    await device.data.createEvent({...fields, date: scheduledAt, start: '11:00', end: '12:00'})
  }
  return `creates the series ${title}`
}

export const createSeries: Operation = scene => {
  // Starts today, tomorrow or the day after.
  const start = scene.checker.now() + Math.floor(scene.random() * 3) * DAY_MS
  return create(scene, createDailyRule(scene), start)
}

const createWeekly: Operation = scene => {
  const [rrule, weekday] = pickRandom(WEEKLY, scene.random)!
  const today = scene.checker.now()
  // Days until the next such weekday, 0 if it is today. From a Friday (5) to a Monday (1) it is (1
  // - 5 + 7) % 7 = 3. Adding 7 matters because `%` keeps a negative sign.
  const days = (weekday - new Date(today).getUTCDay() + 7) % 7
  return create(scene, rrule, today + days * DAY_MS)
}

/** Makes a change that needs the service's response. Until then it is uncertain. */
function requestChange(
  {device, checker}: Scene,
  name: string,
  change: Values,
  ask: () => Promise<unknown>,
) {
  // Recorded as uncertain before the request starts. The returned entries are kept so that exactly
  // these become certain on success.
  const made = checker.recordChange(device.name, name, change, false)
  // Not awaited, so the simulation can go on with other operations while the response is pending.
  void ask().then(
    () => made.forEach(one => (one.isCertain = true)),
    (error: unknown) => {
      // A `TypeError` is reported as a problem. Other rejections are ignored, and the change stays
      // uncertain.
      if (error instanceof TypeError)
        checker.report(`${device.name} threw an error: ${error.stack}`)
    },
  )
}

/** Later occurrences may be missing from fetched lists, which cover a limited period. */
const NEAR_MS = 90 * DAY_MS

export function pickOccurrence(
  {device, random, checker}: Scene,
  isTask: boolean,
): Occurrence | undefined {
  const occurrences: readonly Occurrence[] = isTask ? device.data.tasks : device.data.events
  // A missing `occurrenceAt` parses to NaN, which compares as false, so such records are left out.
  // Past occurrences count as near.
  const isNear = ({occurrenceAt}: Occurrence) =>
    Date.parse(occurrenceAt ?? '') < checker.now() + NEAR_MS
  return pickRandom(
    occurrences.filter(one => one.seriesId && isNear(one) && device.mayEdit(one)),
    random,
  )
}

/**
 * Needs an occurrence with `seriesId` and `recurring`, which callers must check first. The change
 * is recorded under the series' label, as it concerns all occurrences.
 */
function renameAll(scene: Scene, occurrence: Occurrence, isTask: boolean) {
  const {device, checker} = scene
  const {seriesId, title, recurring} = occurrence
  const change = {title: checker.newValue(isTask ? 'task' : 'event')}
  requestChange(scene, String(occurrence.description), change, () =>
    isTask
      ? device.data.updateTaskSeries(seriesId!, change, recurring!)
      : device.data.updateEventSeries(seriesId!, change, recurring!),
  )
  return `changes all ${title} to ${change.title}`
}

export const changeSeries: Operation = async scene => {
  const {device, checker, random} = scene
  const {data} = device
  const isTask = random() < 0.5
  const kind = isTask ? 'task' : 'event'
  const occurrence = pickOccurrence(scene, isTask)
  if (!occurrence) return createSeries(scene)
  const {id, title} = occurrence
  const name = getRecordName(kind, occurrence as unknown as Values)
  const label = String(occurrence.description)
  // One draw decides: below 0.5 renames one occurrence, below 0.7 the series, below 0.87 deletes
  // one occurrence, and the rest deletes the series.
  const what = random()
  if (what < 0.5) {
    const change = {title: checker.newValue(kind)}
    requestChange(scene, name, change, () =>
      isTask ? data.updateTask({id, ...change}) : data.updateEvent({id, ...change}),
    )
    return `changes one ${title} to ${change.title}`
  }
  // Without a rule this falls through to the delete, so a draw of 0.6 then deletes one occurrence.
  if (what < 0.7 && occurrence.recurring) return renameAll(scene, occurrence, isTask)
  const scope = what < 0.87 ? 'occurrence' : 'series'
  // The delete is recorded before it is sent, under the label for a series and the record name for
  // an occurrence.
  device.recordDelete([scope === 'series' ? label : name])
  await (isTask ? data.deleteTask(id, {scope}) : data.deleteEvent(id, {scope}))
  return `deletes ${scope} ${name}`
}

// Completing and moving

/** Deletes a series while its create may be in flight. */
const createAndDelete: Operation = async scene => {
  const {device} = scene
  const created = await createSeries(scene)
  // Takes the last record whose series still has a local ID. Events come after tasks, so an event
  // wins if both exist, and it may belong to an earlier series than the one just created.
  const [first] = [...device.data.tasks, ...device.data.events]
    .filter(({seriesId}) => seriesId && isLocalId(seriesId))
    .slice(-1)
  if (!first || !device.mayEdit(first)) return created
  device.recordDelete([String(first.description)])
  // The method is called without its object, so it must not depend on `this`.
  const remove = 'start' in first ? device.data.deleteEvent : device.data.deleteTask
  await remove(first.id, {scope: 'series'})
  return `${created} and deletes ${first.description}`
}

const completeOccurrence: Operation = async scene => {
  const {device, checker} = scene
  const task = pickOccurrence(scene, true) as Task | undefined
  // A completed task isn't completed again, as that would record a second time for it.
  if (!task || task.completedAt) return createWeekly(scene)
  const completedAt = new Date(checker.now()).toISOString()
  const name = getRecordName('task', task as unknown as Values)
  requestChange(scene, name, {completedAt}, () =>
    device.data.updateTask({id: task.id, status: 'completed', completedAt}),
  )
  return `completes ${name}`
}

const clockOf = (moment: Date) => moment.toTimeString().slice(0, 5)

const moveOccurrence: Operation = async scene => {
  const {device, random} = scene
  const isTask = random() < 0.5
  const occurrence = pickOccurrence(scene, isTask)
  if (!occurrence) return createWeekly(scene)
  const {id} = occurrence
  const scheduledAt = createUniqueFutureTime(scene)
  if (isTask) {
    const name = getRecordName('task', occurrence as unknown as Values)
    requestChange(scene, name, {scheduledAt}, () =>
      device.data.updateTask({id, scheduledAt, scheduledHasTime: true}),
    )
    return `moves ${name} to ${scheduledAt}`
  }
  const name = getRecordName('event', occurrence as unknown as Values)
  const start = new Date(scheduledAt)
  // The update carries only hours and minutes, so the recorded start must have no seconds either.
  start.setSeconds(0, 0)
  // The end is the last minute of the day, so it can't come before any start on that day.
  const times = {date: toLocalDateInput(start), start: clockOf(start), end: '23:59'}
  requestChange(scene, name, {start: start.toISOString()}, () =>
    device.data.updateEvent({id, ...times, allDay: false}),
  )
  return `moves ${name} to ${start.toISOString()}`
}

/** Saves an edit for "All occurrences" like the editor does. */
function saveSeries(
  {device}: Scene,
  occurrence: Occurrence,
  {title, start}: {title: string; start: Date},
) {
  const {data, clock} = device
  // The editor code gets the device's own clock, which can differ from the checker's time.
  const now = new Date(clock.now())
  const seriesId = occurrence.seriesId!
  const fields = {title, isWholeSeries: true}
  // Compares by identity, so the occurrence must be the very object in this device's list. That
  // holds because nothing is awaited between picking it and this call.
  if (data.tasks.includes(occurrence as Task)) {
    const task = occurrence as Task
    const filled = fillTaskForm({task}, now)
    const opened = taskFormReducer(filled, {type: 'change', fields, now})
    const form = taskFormReducer(opened, {
      type: 'date',
      target: 'scheduled',
      date: start,
      hasTime: true,
      now,
    })
    const people = {workspace: null, assignee: null, assigneeAgent: null}
    const payload = buildTaskPayload(form, {task, ...people}, now, filled)
    return data.updateTaskSeries(
      seriesId,
      toTaskChange(payload),
      payload.recurring!,
      payload.shownAt,
    )
  }
  const event = occurrence as CalendarEvent
  const filled = fillEventForm({event, selectedDate: now}, now)
  const opened = eventFormReducer(filled, {type: 'change', fields, now})
  // The day and the hours are separate actions, each applied to the form that the previous one
  // returned.
  const onDay = eventFormReducer(opened, {type: 'day', day: start, now})
  const hours = {start: clockOf(start), end: '23:59'}
  const form = eventFormReducer(onDay, {type: 'hours', ...hours, now})
  const payload = buildEventPayload(form, {event, workspace: null}, now, filled)
  return data.updateEventSeries(
    seriesId,
    toEventChange(payload),
    payload.recurring!,
    payload.shownAt,
  )
}

const shownStart = (occurrence: Occurrence) =>
  'start' in occurrence ? occurrence.start : (occurrence as Task).scheduledAt

const moveSeries: Operation = async scene => {
  const isTask = scene.random() < 0.5
  // May pass undefined, which `moveAll` answers by creating a weekly series.
  return moveAll(scene, pickOccurrence(scene, isTask), isTask)
}

async function moveAll(scene: Scene, occurrence: Occurrence | undefined, isTask: boolean) {
  const {checker, random} = scene
  const from = Date.parse(occurrence?.occurrenceAt ?? '')
  // Uses only occurrences that weren't moved individually, and moves nothing to the past.
  const isMovable = occurrence && Date.parse(String(shownStart(occurrence))) === from
  // Two days leave room for moving a day back and to an earlier hour. An occurrence exactly two
  // days ahead at 11:00 can move to 08:00 the day before, still 21 hours ahead.
  if (!isMovable || from < checker.now() + 2 * DAY_MS) return createWeekly(scene)
  if ('completedAt' in occurrence && occurrence.completedAt) return createWeekly(scene)
  // Daily series keep their day: moving one to another day would only change its first date.
  const days = occurrence.recurring?.rrule.includes('DAILY') ? 0 : Math.floor(random() * 3 - 1)
  const start = new Date(from + days * DAY_MS)
  // Picks a local time from 08:00 to 19:59, well before the 23:59 that `saveSeries` sets as the
  // end of events.
  start.setHours(8 + Math.floor(random() * 12), Math.floor(random() * 60))
  const title = checker.newValue(isTask ? 'task' : 'event')
  // The series checker looks up the move by the title in the request, so the title must be new and
  // the move recorded before the request is sent.
  checker.recordSeriesMove(title, {from, to: start.getTime()})
  requestChange(scene, String(occurrence.description), {title}, () =>
    saveSeries(scene, occurrence, {title, start}),
  )
  return `moves all ${occurrence.title} from ${occurrence.occurrenceAt} to ${start.toISOString()} as ${title}`
}

/**
 * One device moves a series while the other is offline, which then renames it before it knows of the move.
 */
export async function changeSameSeries(
  scene: Scene,
  other: Device,
  wait: (ms: number) => Promise<void>,
) {
  const isTask = scene.random() < 0.5
  const occurrence = pickOccurrence(scene, isTask)
  const seen = [...other.data.tasks, ...other.data.events].find(
    ({seriesId, recurring}) => recurring && seriesId === occurrence?.seriesId,
  )
  // Also covers a missing occurrence, for which the search above compares with an undefined
  // `seriesId`.
  if (!occurrence?.seriesId || !seen || !other.mayEdit(seen)) return 'have no series in common'
  const reconnect = other.network.disconnect('both')
  const done = await moveAll(scene, occurrence, isTask)
  // Gives the move time to finish while the other device can't hear of it.
  await wait(2 * MAX_RESPONSE_MS)
  reconnect()
  // Renames right after reconnecting, with nothing awaited in between, and uses the rule seen
  // before the move.
  return `${done}, and ${other.name} ${renameAll({...scene, device: other}, seen, isTask)}`
}

/**
 * The weights add up to 15. A draw of 0.5 leaves 7.5, then 5.5, 4.5, 1.5 and -1.5, which picks
 * `moveOccurrence`.
 */
const SERIES_OPERATIONS = [
  [2, createWeekly],
  [1, createAndDelete],
  [3, completeOccurrence],
  [3, moveOccurrence],
  [3, moveSeries],
  [3, changeSeries],
] as const

export const runSeriesOperation: Operation = scene =>
  pickWeighted(SERIES_OPERATIONS, scene.random)(scene)
