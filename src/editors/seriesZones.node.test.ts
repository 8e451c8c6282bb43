import {createStoreWorld} from '../../testing/dataStore'
import {setTimeZone} from '../../testing/timeZone'
import {convertWallTimeToDate, convertRuleToDeviceZone} from '@/data/recurrence/zones'
import type {CalendarEvent, RecurringRule, Task} from '@/data/types'
import {addDays, safeDate, toLocalDateInput} from '@/i18n/dates'
import {buildRecurringRule} from './pickers/repeatRules'
import {toEventChange} from './event/eventChange'
import {buildEventPayload} from './event/eventPayload'
import {fillEventForm} from './event/eventForm'
import {type EventFormAction, eventFormReducer} from './event/eventFormReducer'
import {fillTaskForm} from './task/taskForm'
import {type TaskFormAction, taskFormReducer} from './task/taskFormReducer'
import {buildTaskPayload} from './task/taskPayload'
import {toTaskChange} from './task/taskChange'

/** Tests whole series that are edited on a device in a different time zone. */

type Kind = 'tasks' | 'events'
type Record = Task & CalendarEvent

let goBack = () => {}
afterEach(() => goBack())

/** Monday 10 March 2025, 09:00 UTC; clocks change in Europe on the 30th. */
const NOW = Date.parse('2025-03-10T09:00:00Z')

async function startSeries(kind: Kind, zone: string, recurrence: RecurringRule, hasTime = true) {
  goBack = setTimeZone(zone)
  const world = createStoreWorld()
  await world.clock.advance(NOW - world.clock.now())
  const times = kind === 'tasks' ? {scheduledHasTime: hasTime} : {start: '10:00', end: '11:00'}
  const body = {title: 'Swim', ...times, recurrence: {exDates: [], ...recurrence}}
  const {id} = world.request<{id: string}>('POST', `/${kind}/series`, body)
  const device = world.addDevice()
  await device.start()
  await world.clock.advance(1000)
  const list = () =>
    world.request<Record[]>(
      'GET',
      `/${kind}/series/occurrences?from=2025-02-01T00:00:00Z&to=2025-05-20T00:00:00Z`,
    )
  const instants = () => list().map(({occurrenceAt}) => occurrenceAt!)
  const coming = () => instants().filter(instant => Date.parse(instant) > NOW)
  const open = (at: string) =>
    (device.data[kind] as Record[]).find(({occurrenceAt}) => occurrenceAt === at)!

  const update = (event: Partial<CalendarEvent>, rule: RecurringRule, shownAt?: Date | null) =>
    device.data.updateEventSeries(id, event, rule, shownAt)

  /** Saves with the editor's payload for "Whole series". */
  async function save(
    occurrence: Record,
    change: {start?: Date; rule?: RecurringRule; hasTime?: boolean} = {},
  ) {
    const now = new Date(world.clock.now())
    if (kind === 'tasks') {
      const actions: TaskFormAction[] = [{type: 'change', fields: {title: 'Row'}}]
      const {start, rule, hasTime: isTimed = true} = change
      if (start) actions.push({type: 'date', target: 'scheduled', date: start, hasTime: isTimed})
      if (rule) actions.push({type: 'rule', rule})
      const filled = fillTaskForm({task: occurrence}, now)
      const form = actions.reduce(
        (current, action) => taskFormReducer(current, {...action, now}),
        filled,
      )
      const context = {task: occurrence, workspace: null, assignee: null, assigneeAgent: null}
      const payload = buildTaskPayload(form, context, now, filled)
      return device.data.updateTaskSeries(
        id,
        toTaskChange(payload),
        payload.recurring!,
        payload.shownAt,
      )
    }
    const actions: EventFormAction[] = [
      {type: 'change', fields: {title: 'Row', isWholeSeries: true}},
    ]
    const {start, rule} = change
    if (start) {
      const clock = start.toTimeString().slice(0, 5)
      actions.push({type: 'day', day: start}, {type: 'hours', start: clock, end: clock})
    }
    if (rule) actions.push({type: 'rule', rule})
    const filled = fillEventForm({event: occurrence, selectedDate: now}, now)
    const form = actions.reduce(
      (current, action) => eventFormReducer(current, {...action, now}),
      filled,
    )
    const payload = buildEventPayload(form, {event: occurrence, workspace: null}, now, filled)
    return update(toEventChange(payload), payload.recurring!, payload.shownAt)
  }
  return {instants, coming, list, open, save, update}
}

const kinds: Kind[] = ['tasks', 'events']
const deviceZones = ['Europe/Berlin', 'America/Los_Angeles', 'Asia/Tokyo']
const ruleZones = ['UTC', 'Europe/Berlin', 'America/New_York', 'Pacific/Auckland']
const rules = [
  ['FREQ=DAILY;COUNT=40', '2025-02-20T23:30:00'],
  ['FREQ=WEEKLY;INTERVAL=2;BYDAY=MO,TH', '2025-02-20T00:15:00'],
  ['FREQ=WEEKLY', '2025-02-20T12:00:00'],
  ['FREQ=MONTHLY;BYMONTHDAY=20', '2025-02-20T23:45:00'],
] as const

const table = kinds.flatMap(kind =>
  deviceZones.flatMap(zone => ruleZones.map(timezone => [kind, zone, timezone] as const)),
)

test.each(table)('%s seen in %s keep their times in %s when the title changes', async (...at) => {
  const [kind, zone, timezone] = at
  for (const [rrule, dtstart] of rules) {
    const series = await startSeries(kind, zone, {rrule, dtstart, timezone})
    const before = series.instants()
    // After the clock change.
    const opened = before.findLast(instant => instant < '2025-04-25')!
    await series.save(series.open(opened))
    expect(series.instants()).toEqual(before)
    expect(series.list().at(-1)!.title).toBe('Row')
    goBack()
  }
})

test.each(table)(
  '%s moved in %s to another hour keep all future occurrences, in %s',
  async (...at) => {
    const [kind, zone, timezone] = at
    for (const hour of [0, 12, 23]) {
      const rrule = 'FREQ=WEEKLY;BYDAY=WE'
      const series = await startSeries(kind, zone, {
        rrule,
        dtstart: '2025-02-19T08:00:00',
        timezone,
      })
      const before = series.coming()
      const place = before.findIndex(instant => instant > '2025-04-08')
      const occurrence = series.open(before[place]!)
      const start = new Date(occurrence.occurrenceAt!)
      start.setHours(hour, 30)
      await series.save(occurrence, {start})
      const weekly = [0, 7, 14].map(days => new Date(start.getTime() + days * 86_400_000))
      // Past tasks don't become open again, but past events stay in the calendar.
      expect(series.instants().length - series.coming().length).toBe(kind === 'tasks' ? 0 : 3)
      expect(series.coming().slice(place, place + 3)).toEqual(
        weekly.map(date => date.toISOString()),
      )
      expect(series.list()[0]!.recurring!.timezone).toBe(timezone)
      goBack()
    }
  },
)

test.each(table)('%s moved in %s to the next day all move, in %s', async (...at) => {
  const [kind, zone, timezone] = at
  const rrule = 'FREQ=WEEKLY;BYDAY=WE'
  const series = await startSeries(kind, zone, {rrule, dtstart: '2025-02-19T08:00:00', timezone})
  const daysAfter = (days: number) =>
    series.coming().map(instant => toLocalDateInput(addDays(new Date(instant), days)))
  const expected = daysAfter(1)
  const occurrence = series.open(series.instants().find(instant => instant > '2025-04-08')!)
  await series.save(occurrence, {start: addDays(new Date(occurrence.occurrenceAt!), 1)})
  expect(daysAfter(0)).toEqual(expected)
})

test.each(kinds)(
  '%s move to the selected time even if the device changes its time zone meanwhile',
  async kind => {
    const rule = {rrule: 'FREQ=WEEKLY;INTERVAL=2', dtstart: '2025-03-14T15:00:00'}
    const series = await startSeries(kind, 'America/New_York', {...rule, timezone: 'Europe/Berlin'})
    const start = new Date(2025, 2, 14, 17, 26)
    const saved = series.save(series.open('2025-03-14T14:00:00.000Z'), {start})
    goBack()
    goBack = setTimeZone('Pacific/Auckland')
    await saved
    expect(series.coming()[0]).toBe(start.toISOString())
  },
)

test('moving a date near midnight also moves the day of a monthly rule', async () => {
  const rule = {rrule: 'FREQ=MONTHLY;BYMONTHDAY=12', dtstart: '2025-03-12T23:30:00'}
  const series = await startSeries('tasks', 'Europe/Berlin', {...rule, timezone: 'UTC'})
  const start = new Date(2025, 3, 20, 0, 45)
  await series.save(series.open('2025-04-12T23:30:00.000Z'), {start})
  const days = series.instants().map(instant => instant.slice(0, 16))
  expect(days).toEqual(['2025-03-19T22:45', '2025-04-19T22:45', '2025-05-19T22:45'])
})

test.each(['America/Los_Angeles', 'Asia/Tokyo'])(
  'whole days that are moved in %s stand on the day that was chosen',
  async zone => {
    const rule = {rrule: 'FREQ=WEEKLY;BYDAY=WE', dtstart: '2025-03-12', timezone: 'Europe/Berlin'}
    const series = await startSeries('events', zone, rule)
    const days = () => series.list().map(({date}) => date)
    const before = days()
    const {id, recurring, occurrenceAt, date} = series.open(series.instants()[4]!)
    const save = (day: string) => {
      const event = {id, date: day, start: '--:--', end: '--:--', allDay: true}
      return series.update(event, convertRuleToDeviceZone(recurring!, new Date(occurrenceAt!)))
    }
    await save(date!)
    expect(days()).toEqual(before)
    await save('2025-04-17')
    expect(days()).toEqual(before.map(day => toLocalDateInput(addDays(safeDate(day)!, 1))))
  },
)

test.each(deviceZones)(
  'tasks without a time are those of the same days in %s, get a time there and lose it again',
  async zone => {
    const rule = {rrule: 'FREQ=WEEKLY;BYDAY=WE', dtstart: '2025-03-12T00:00:00'}
    const series = await startSeries('tasks', zone, {...rule, timezone: 'Europe/Berlin'}, false)
    const starts = () =>
      series.list().map(({recurring, scheduledAt}) => [recurring!.rrule, scheduledAt])
    const before = starts()
    const opened = () => series.open(series.instants()[4]!)
    await series.save(opened())
    expect(starts()).toEqual(before)

    await series.save(opened(), {start: new Date(2025, 3, 10), hasTime: false})
    expect(series.list()[0]!.recurring).toMatchObject({
      rrule: 'FREQ=WEEKLY;BYDAY=TH',
      dtstart: '2025-03-13T00:00:00',
    })
    const evening = new Date(2025, 3, 10, 20)
    await series.save(opened(), {start: evening})
    expect(series.instants()[4]).toBe(evening.toISOString())
    expect(series.instants()).toHaveLength(before.length)

    await series.save(opened(), {start: new Date(2025, 3, 11), hasTime: false})
    expect(series.list()[0]!.recurring).toMatchObject({
      rrule: 'FREQ=WEEKLY;BYDAY=FR',
      dtstart: '2025-03-14T00:00:00',
    })
  },
)

test.each(kinds)('%s with a new rule use the device’s time zone', async kind => {
  const rule = {rrule: 'FREQ=DAILY', dtstart: '2025-03-01T08:00:00', timezone: 'UTC'}
  const series = await startSeries(kind, 'Europe/Berlin', rule)
  const occurrence = series.open('2025-03-12T08:00:00.000Z')
  const start = new Date(occurrence.occurrenceAt!)
  await series.save(occurrence, {rule: buildRecurringRule('weekly', start, [2])})
  const shown = series.list().map(({occurrenceAt}) => new Date(occurrenceAt!))
  const past = kind === 'events' ? ['2025-03-05'] : []
  expect(shown.slice(0, past.length + 2).map(toLocalDateInput)).toEqual([
    ...past,
    '2025-03-12',
    '2025-03-19',
  ])
  expect(new Set(shown.map(date => date.getHours()))).toEqual(new Set([9]))
})

test('a device with an unknown time zone uses its own clock', () => {
  const nine = '2026-03-11T09:00:00'
  expect(convertWallTimeToDate('GMT+03:00', nine)).toEqual(new Date(nine))
})
