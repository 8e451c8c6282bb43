import {i18n} from '@/i18n/i18n'
import {withTimeZone} from '../../../testing/timeZone'
import {
  buildEventSeriesExclusionPatch,
  buildEventSeriesPatchPayload,
  buildEventSeriesPayload,
  buildOccurrencePatch,
  buildOrdinaryEventPatchPayload,
  buildOrdinaryEventPayload,
  buildOrdinaryEventUpsertPayload,
  getEventRepeatControl,
  getEventsRangePath,
  getExclusiveAllDayEndDate,
  getOccurrencePatchPath,
  mergeEventsWithOccurrences,
  planEventReminderSync,
} from './events'
import {
  buildOrdinaryTaskUpsertPayload,
  buildTaskOccurrencePatch,
  buildTaskSeriesExclusionPatch,
  buildTaskSeriesPatchPayload,
  buildTaskSeriesPayload,
  mergeTasksWithOccurrences,
  sanitizeOrdinaryTaskPayload,
} from './tasks'

const now = new Date('2026-03-10T12:00:00Z')
const at = '2026-03-10T07:00:00.000Z'
const rule = {rrule: 'RRULE:FREQ=DAILY', dtstart: '2024-05-01T09:00', timezone: 'UTC'}

beforeAll(() => i18n.setLanguage('en'))

const inBerlin = <Result>(run: () => Result) => withTimeZone('Europe/Berlin', run)

describe('an ordinary event', () => {
  test('for all day starts at local midnight and ends on the next day', () => {
    const event = {title: ' ', allDay: true, date: '2024-05-01', attendees: ['u1']}
    expect(inBerlin(() => buildOrdinaryEventPayload(event, now))).toEqual({
      title: 'New event',
      type: 'event',
      date: '2024-04-30T22:00:00.000Z',
      start: '--:--',
      end: '--:--',
      workspaceId: null,
      allDay: true,
      allDayEndDate: '2024-05-02',
    })
  })

  test('is sent in its current state, with each attendee once', () => {
    const stored = {id: 'e1', title: 'Call', start: '09:00', workspace: {id: 'w1', name: 'Home'}}
    const changes = {date: '2024-05-01', start: '9:30', attendees: ['u1', ' ', 'u1', 'u2']}
    expect(inBerlin(() => buildOrdinaryEventUpsertPayload(changes, stored, now))).toMatchObject({
      title: 'Call',
      date: '2024-05-01T07:30:00.000Z',
      workspaceId: 'w1',
      attendees: ['u1', 'u2'],
    })
  })

  test.each([
    ['only the changed field', {allDay: false}, {allDay: false}],
    [
      'cleared texts',
      {title: '', url: ' ', location: 'A '},
      {title: 'New event', url: null, location: 'A'},
    ],
    [
      'no end day',
      {allDay: true, allDayEndDate: null},
      {allDay: true, allDayEndDate: null, start: '--:--', end: '--:--'},
    ],
    ['a cleared project', {workspace: null}, {workspaceId: null}],
    [
      'a repeat that is never sent',
      {simpleRecurrence: {frequency: 'weekly', timezone: 'UTC'} as const},
      {},
    ],
  ])('sends %s in an update', (_situation, changes, body) => {
    expect(buildOrdinaryEventPatchPayload(changes, now)).toEqual(body)
  })

  test.each([
    ['2024-02-28', '2024-03-05', '2024-03-05'],
    ['2024-02-28T23:00:00Z', '', '2024-02-29'],
    ['soon', null, '2026-03-11'],
  ])('from %p to %p ends before %p', (start, end, expected) => {
    expect(getExclusiveAllDayEndDate(start, end, now)).toBe(expected)
  })
})

test.each([
  ['2024-05-01', '9:05', '2024-05-01T09:05:00'],
  ['2024-05-01', '--:--', '2024-05-01'],
  ['2024-05-01', '24:00', '2024-05-01'],
  ['2024-05-01T22:30:00.000Z', '09:05', '2024-05-02T09:05:00'],
  [new Date('2024-05-01T07:00:30Z'), undefined, '2024-05-01T09:00:30'],
  [undefined, undefined, '2024-05-01T09:00:00'],
])('an event series on %p at %p starts at %p', (date, start, dtstart) => {
  const body = inBerlin(() => buildEventSeriesPayload({date, start}, rule))
  expect(body.recurrence).toEqual({rrule: 'FREQ=DAILY', dtstart, timezone: 'UTC', exDates: []})
})

test.each([
  [{scheduledAt: new Date(2024, 4, 1, 9, 5)}, '2024-05-01T09:05:00'],
  [{scheduledAt: '2024-05-01T09:05:00.123'}, '2024-05-01T09:05:00'],
  [{scheduledAt: '2024-05-01T09:05'}, '2024-05-01T09:05'],
  [{scheduledAt: null, deadline: at}, at],
  [{}, rule.dtstart],
])('a task series of %p starts at %p', (task, dtstart) => {
  expect(buildTaskSeriesPayload(task, rule).recurrence.dtstart).toBe(dtstart)
})

test('a series has only reminders relative to its occurrences', () => {
  const reminders = [
    {kind: 'before' as const, offsetMinutes: 5, id: 'r1'},
    {kind: 'before' as const},
    {kind: 'absolute' as const, offsetMinutes: 1, remindAt: at},
  ]
  const kept = [{kind: 'before', offsetMinutes: 5}]
  expect(buildEventSeriesPayload({type: 'task', reminders}, rule)).toMatchObject({
    type: 'event',
    reminders: kept,
  })
  expect(buildTaskSeriesPayload({scheduledHasTime: true, reminders}, rule).reminders).toEqual(kept)
  expect(buildTaskSeriesPayload({priority: 'none', reminders}, rule)).toEqual({
    title: 'New task',
    workspaceId: null,
    assigneeId: null,
    scheduledHasTime: false,
    recurrence: expect.anything(),
  })
})

test('an update of a series contains the changed fields and the rule', () => {
  const recurrence = expect.anything()
  const cleared = {workspaceId: null, attendees: ['u1']}
  expect(buildEventSeriesPatchPayload(cleared, rule)).toEqual({workspaceId: null, recurrence})
  expect(buildEventSeriesPatchPayload({attendees: ['u1']}, rule)).toEqual({
    attendees: ['u1'],
    recurrence,
  })
  const changes = {priority: 'none' as const, noteId: null, durationMinutes: null}
  expect(buildTaskSeriesPatchPayload(changes, rule)).toEqual({
    priority: 'none',
    noteId: null,
    durationMinutes: null,
    recurrence,
  })
})

test('an occurrence is excluded only once', () => {
  const spelled = '2026-03-10T08:00:00+01:00'
  const recurring = {...rule, exDates: [at]}
  const recurrence = {rrule: 'FREQ=DAILY', timezone: 'UTC', exDates: [at]}
  expect(buildEventSeriesExclusionPatch({id: 'e', title: '', recurring}, spelled)).toEqual({
    recurrence: {...recurrence, dtstart: '2024-05-01T09:00:00'},
  })
  expect(buildTaskSeriesExclusionPatch({id: 't', title: '', recurring}, spelled)).toEqual({
    recurrence: {...recurrence, dtstart: '2024-05-01T09:00'},
  })
  expect(buildEventSeriesExclusionPatch({id: 'e', title: ''}, at)).toBeNull()
  expect(buildTaskSeriesExclusionPatch({id: 't', title: '', recurring}, 'soon')).toBeNull()
})

test('an update of an occurrence contains only its own fields', () => {
  const changes = {title: 'A', workspaceId: 'w1', reminders: [], start: '09:00'}
  expect(buildOccurrencePatch(changes, now)).toEqual({title: 'A', start: '09:00'})
  expect(buildTaskOccurrencePatch({description: '', assigneeId: 'u1', completedAt: at})).toEqual({
    description: null,
    completedAt: at,
  })
})

test('a task is sent without the fields that exist only on the device', () => {
  const weekly = {frequency: 'weekly', timezone: 'UTC'} as const
  const task = {
    id: 't1',
    title: 'Milk',
    status: 'today' as const,
    subtasks: [],
    simpleRecurrence: weekly,
    assigneeId: null,
    completedAt: null,
    createdAt: at,
    updatedAt: at,
    priority: 'low' as const,
  }
  expect(buildOrdinaryTaskUpsertPayload({priority: 'high'}, task)).toEqual({
    title: 'Milk',
    priority: 'high',
  })
  expect(sanitizeOrdinaryTaskPayload({simpleRecurrence: null, assigneeId: null})).toEqual({
    simpleRecurrence: null,
    assigneeId: null,
  })
  expect(sanitizeOrdinaryTaskPayload({status: 'today'})).toEqual({})
})

test('a stored event replaces a generated one, a generated task replaces a stored one', () => {
  const stored = {id: 'a', title: 'Stored', seriesId: 's1', occurrenceAt: at}
  const generated = {...stored, id: 'virtual', isVirtual: true}
  const other = {id: 'b', title: 'Other'}
  expect(mergeEventsWithOccurrences([other, generated], [stored])).toEqual([other, stored])
  expect(mergeEventsWithOccurrences([stored], [generated])).toEqual([stored])
  expect(mergeTasksWithOccurrences([other, stored], [generated])).toEqual([other, generated])
})

test('an existing reminder of the same kind is updated', () => {
  const existing = [
    {id: 'a', kind: 'before' as const},
    {id: 'b', kind: 'after' as const},
  ]
  const desired = [{kind: 'before' as const}, {kind: 'absolute' as const}]
  expect(planEventReminderSync(existing, desired)).toEqual({
    deleteIds: ['b'],
    upserts: [{reminder: desired[0], existingId: 'a'}, {reminder: desired[1]}],
  })
})

test('paths are encoded, and the date range begins at local midnight', () => {
  expect(getOccurrencePatchPath('s/1', at)).toBe(
    '/events/series/s%2F1/occurrences/2026-03-10T07%3A00%3A00.000Z',
  )
  // Half a year ago, in daylight saving time, then 366 days minus a millisecond.
  expect(decodeURIComponent(inBerlin(() => getEventsRangePath(now)))).toBe(
    '/events?from=2025-09-10T22:00:00.000Z&to=2026-09-11T21:59:59.999Z',
  )
})

test('the repeat button is highlighted for a stored occurrence or a chosen recurrence', () => {
  const occurrence = {id: 'e1', seriesId: 's1', occurrenceAt: at}
  expect(getEventRepeatControl()).toMatchObject({label: 'Repeat', filled: false})
  expect(getEventRepeatControl(occurrence, '')).toMatchObject({label: '', filled: true})
  expect(getEventRepeatControl({}, 'Daily')).toMatchObject({label: 'Daily', filled: true})
})
