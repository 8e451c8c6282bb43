import type {Task} from '@/data/types'
import type {EventEditorPayload} from '@/editors/types'
import type {SmartCaptureEventDraft, SmartCaptureTaskDraft} from '@/voice/capture/types'
import {createStoreWorld} from '../../testing/dataStore'
import {setTimeZone} from '../../testing/timeZone'
import {createSelectedDrafts} from './createSelectedDrafts'
import type {DetectedDraft} from './detectedDrafts'
import {toEventDraft, toEventFields, toTaskFields} from './records'

let goBack = () => {}
afterEach(() => goBack())

const detect = <Draft extends {title: string}>(...drafts: Draft[]): DetectedDraft<Draft>[] =>
  drafts.map(draft => ({key: draft.title, draft, isSelected: true, status: null}))

test('a spoken time is kept even if the service is in another time zone', async () => {
  const world = createStoreWorld()
  const device = world.addDevice()
  await device.start()
  goBack = setTimeZone('Asia/Tokyo')
  const tasks: SmartCaptureTaskDraft[] = [
    {
      title: 'Call',
      scheduledAt: '2025-03-12T09:00:00.000',
      scheduledHasTime: true,
      reminders: [
        {kind: 'before', remindAt: '2025-03-12T08:45', offsetMinutes: 15},
        {kind: 'absolute', remindAt: 'soon'},
      ],
    },
    {title: 'Wash', scheduledAt: '2025-03-12T00:00:00.000', scheduledHasTime: false},
    {
      title: 'Swim',
      scheduledAt: '2025-03-12T07:00',
      scheduledHasTime: true,
      recurring: {rrule: 'FREQ=DAILY;COUNT=1', dtstart: '2025-03-12T07:00', timezone: 'UTC'},
    },
  ]
  const errors = await createSelectedDrafts(
    {tasks: detect(...tasks), events: [], notes: []},
    device.data,
    () => {},
  )
  expect(errors).toEqual([])
  goBack()
  await world.clock.advance(5000)

  const saved = world.request<Task[]>('GET', '/tasks')
  const find = (title: string) => saved.find(task => task.title === title)
  expect(find('Call')).toMatchObject({
    scheduledAt: '2025-03-12T00:00:00.000Z',
    scheduledHasTime: true,
    reminders: [{kind: 'before', remindAt: '2025-03-11T23:45:00.000Z', offsetMinutes: 15}],
  })
  expect(find('Wash')?.scheduledAt).toBe('2025-03-12T10:00:00.000Z')
  const [swim] = world.request<Task[]>(
    'GET',
    '/tasks/series/occurrences?from=2025-03-01T00:00:00Z&to=2025-04-01T00:00:00Z',
  )
  expect(swim).toMatchObject({title: 'Swim', occurrenceAt: '2025-03-11T22:00:00.000Z'})
})

test('each draft reports its status, and errors are returned in the order of the drafts', async () => {
  const statuses: string[] = []
  const fail = (message: string) => Promise.reject(new Error(message))
  const errors = await createSelectedDrafts(
    {
      tasks: detect({title: 'Fine'}, {title: 'Refused'}),
      events: [],
      notes: detect({id: 'n', title: 'Log', text: '', content: {type: 'doc', content: []}}),
    },
    {
      createTask: task => (task.title === 'Fine' ? Promise.resolve(task as Task) : fail('task')),
      createEvent: () => fail('event'),
      createNote: () => fail('note'),
    },
    (key, status) => statuses.push(`${key} ${status}`),
  )
  expect(errors).toEqual([new Error('task'), new Error('note')])
  expect(statuses.slice(0, 3)).toEqual(['Fine creating', 'Refused creating', 'Log creating'])
  expect(statuses.slice(3).toSorted()).toEqual(['Fine created', 'Log error', 'Refused error'])
})

test.each([
  ['at a time', '2025-03-12T07:00:00.000', {scheduledHasTime: true}],
  ['all-day', '2025-03-12T00:00:00.000', {scheduledHasTime: false}],
])("a recurring task without a date starts on its rule's start date, %s", (_, dtstart, has) => {
  const recurring = {rrule: 'FREQ=DAILY', dtstart, timezone: 'UTC'}
  expect(toTaskFields({title: 'Swim', recurring})).toMatchObject({
    scheduledAt: new Date(dtstart).toISOString(),
    ...has,
  })
})

test("a recurring item starts on its rule's first day, even if the model returns another date", () => {
  const recurring = {rrule: 'FREQ=WEEKLY;BYDAY=MO', dtstart: '2025-03-13T18:00', timezone: 'UTC'}
  const monday = new Date('2025-03-17T18:00').toISOString()
  expect(toTaskFields({title: 'Swim', recurring}).scheduledAt).toBe(monday)
  const fields = {title: 'Swim', type: 'event', date: '2025-03-13', start: '18:00', recurring}
  expect(toEventFields(fields as SmartCaptureEventDraft).date).toBe('2025-03-17')
})

test.each([
  ['only a start', {start: '23:30'}, {start: '23:30', end: '23:59', allDay: false}],
  ['both', {start: '09:00', end: '09:15'}, {start: '09:00', end: '09:15', allDay: false}],
  ['no start', {start: '--:--', end: '10:00'}, {start: '--:--', end: '--:--', allDay: true}],
  ['all-day', {allDay: true}, {start: '--:--', end: '--:--', allDay: true}],
])('an event with %s', (_times, fields, expected) => {
  const draft = {title: 'Lunch', date: '2025-03-12', type: 'event', ...fields} as const
  expect(toEventFields(draft)).toMatchObject(expected)
})

test('an edited all-day event that is then moved by voice stays one day long', async () => {
  const device = createStoreWorld().addDevice()
  await device.start()
  const edited = {
    title: 'Fair',
    type: 'event',
    date: '2025-03-12',
    allDay: true,
    allDayEndDate: '2025-03-13',
  } as EventEditorPayload
  const moved = {...toEventDraft(edited), date: '2025-03-10'}
  const event = await device.data.createEvent(toEventFields(moved))
  expect(event).toMatchObject({allDayEndDate: '2025-03-11'})
})
