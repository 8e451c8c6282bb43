import {createStoreWorld} from '../../../testing/dataStore'
import {
  type CalendarEvent,
  EventType,
  type RecurringRule,
  type Reminder,
  type Workspace,
} from '@/data/types'
import {deviceLocales} from '@/platform/locales'
import type {EventEditorDraft} from '../types'
import {toEventChange} from './eventChange'
import {buildEventPayload, isChanged} from './eventPayload'
import {getSuggestedEventStart, prepareEventReminders} from './eventTimes'
import {
  type EventFormSource,
  fillEventForm,
  getEventFormKey,
  convertFormTimeZone,
} from './eventForm'
import {type EventFormAction, eventFormReducer} from './eventFormReducer'

const at = (day: number, hour = 0, minute = 0) => new Date(2026, 2, day, hour, minute)
const iso = (day: number, hour = 0, minute = 0) => at(day, hour, minute).toISOString()
const now = at(11, 10, 7)

const makeEvent = (fields: Partial<CalendarEvent> = {}): CalendarEvent => ({
  id: 'race',
  title: 'Race',
  date: iso(12, 10),
  start: iso(12, 10),
  end: iso(12, 11),
  reminders: [],
  ...fields,
})
const wholeDay = (fields: Partial<CalendarEvent> = {}) =>
  makeEvent({date: '2026-03-12', start: '--:--', end: '--:--', allDay: true, ...fields})
const daily: RecurringRule = {
  rrule: 'FREQ=DAILY;INTERVAL=1',
  dtstart: '2026-03-01T10:00:00',
  timezone: 'Europe/Berlin',
}
const occurrence = (day = 12) =>
  makeEvent({
    date: iso(day, 10),
    start: iso(day, 10),
    end: iso(day, 11),
    seriesId: 'series',
    occurrenceAt: iso(day, 10),
    recurring: daily,
  })
const boat = (...userIds: string[]): Workspace => ({
  id: 'boat',
  name: 'Boat',
  members: userIds.map(userId => ({userId})),
})

const edit = (source: Partial<EventFormSource>, ...actions: EventFormAction[]) =>
  actions.reduce(
    (form, action) => eventFormReducer(form, {...action, now}),
    fillEventForm({selectedDate: at(11), ...source}, now),
  )
const payloadOf = (
  source: Partial<EventFormSource> & {workspace?: Workspace; current?: CalendarEvent},
  ...actions: EventFormAction[]
) =>
  buildEventPayload(
    edit(source, ...actions),
    {event: source.event, current: source.current, workspace: source.workspace ?? null},
    now,
    edit(source),
  )
const changeOf = (event: CalendarEvent, ...actions: EventFormAction[]) => {
  const {id: _, ...change} = toEventChange(payloadOf({event}, ...actions))
  return change
}
const retitle = (title: string): EventFormAction => ({type: 'change', fields: {title}})
const whole: EventFormAction = {type: 'change', fields: {isWholeSeries: true}}

describe('a new event begins', () => {
  test.each<[string, Date, Date, string, string, string]>([
    ['at the slot that was tapped', at(11, 14, 30), now, '2026-03-11', '14:30', '15:00'],
    ['soon, on the day that was chosen', at(20), now, '2026-03-20', '10:15', '10:45'],
    ['now, at a full quarter', at(20), at(11, 10, 15), '2026-03-20', '10:15', '10:45'],
    ['tomorrow, late in the evening', at(11), at(11, 23, 50), '2026-03-12', '00:00', '00:30'],
    ['late in the evening for another day', at(20), at(11, 23, 50), '2026-03-20', '00:00', '00:30'],
  ])('%s', (_situation, selectedDate, time, date, start, end) => {
    const form = fillEventForm({selectedDate}, time)
    expect(buildEventPayload(form, {workspace: null}, time)).toMatchObject({date, start, end})
  })

  test('at the first moment of a second only when a quarter is just full', () => {
    const late = new Date(at(11, 10, 15).getTime() + 1)
    expect(getSuggestedEventStart(at(20), late)).toEqual(at(20, 10, 30))
  })

  test.each<[string, EventEditorDraft, object]>([
    [
      'a dragged range',
      {date: at(13), start: '17:15', end: '18:30', allDay: false},
      {date: '2026-03-13', start: '17:15', end: '18:30', allDay: false, allDayEndDate: null},
    ],
    [
      'a whole day',
      {date: '2026-03-13', start: '--:--'},
      {start: '--:--', end: '--:--', allDay: true, allDayEndDate: '2026-03-14'},
    ],
    ['a start without an end', {start: '23:45'}, {start: '23:45', end: '00:15'}],
    ['a task', {type: EventType.Task}, {type: 'event'}],
  ])('as its draft says: %s', (_what, draft, fields) => {
    expect(payloadOf({draft})).toMatchObject(fields)
  })
})

test.each<[string, CalendarEvent, EventFormAction[], object]>([
  ['nothing', makeEvent(), [retitle(' Race ')], {}],
  ['its title alone', makeEvent(), [retitle('Regatta')], {title: 'Regatta'}],
  [
    'its hours, with the day and the reminder that counts from them',
    makeEvent({
      reminders: [{id: 'r', kind: 'before', offsetMinutes: 15, remindAt: iso(12, 9, 45)}],
    }),
    [{type: 'hours', start: '12:00', end: '13:00'}],
    {
      date: '2026-03-12',
      start: '12:00',
      end: '13:00',
      allDay: false,
      allDayEndDate: null,
      reminders: [
        {id: 'r', kind: 'before', offsetMinutes: 15, remindAt: iso(12, 11, 45), date: iso(12, 12)},
      ],
    },
  ],
  [
    'whole days that move: the last one, and the reminder, by as many',
    wholeDay({
      allDayEndDate: '2026-03-14',
      reminders: [{kind: 'before', offsetMinutes: 60, remindAt: iso(11, 23)}],
    }),
    [{type: 'day', day: at(2)}],
    {
      date: '2026-03-02',
      start: '--:--',
      end: '--:--',
      allDay: true,
      allDayEndDate: '2026-03-04',
      reminders: [{kind: 'before', offsetMinutes: 60, remindAt: iso(1, 23)}],
    },
  ],
  [
    'an emptied place',
    makeEvent({location: 'Pier'}),
    [{type: 'change', fields: {location: ' '}}],
    {location: null},
  ],
])('a saved event is changed by %s', (_what, event, actions, change) => {
  expect(changeOf(event, ...actions)).toEqual(change)
})

describe('what somebody changed while the form was open stays', () => {
  const before = (offsetMinutes: number, remindAt: string): Reminder => ({
    kind: 'before',
    offsetMinutes,
    remindAt,
  })
  const event = makeEvent({
    workspaceId: 'boat',
    attendees: ['anna', 'ben'],
    reminders: [before(15, iso(12, 9, 45))],
  })
  const invite = (...attendeeIds: string[]): EventFormAction => ({
    type: 'change',
    fields: {attendeeIds},
  })
  const move: EventFormAction = {type: 'day', day: at(14)}
  const fixed: Reminder = {kind: 'absolute', remindAt: iso(11, 20)}
  test.each<[string, Partial<CalendarEvent>, EventFormAction, object]>([
    [
      'another guest',
      {attendees: ['anna', 'ben', 'carl']},
      invite('anna', 'dora'),
      {attendees: ['anna', 'carl', 'dora']},
    ],
    [
      'a guest who left',
      {attendees: ['ben']},
      invite('anna', 'ben', 'dora'),
      {attendees: ['ben', 'dora']},
    ],
    [
      'another reminder, which moves with the event',
      {reminders: [before(60, iso(12, 9))]},
      move,
      {reminders: [before(60, iso(14, 9))]},
    ],
    ['a removed reminder', {reminders: []}, move, {reminders: []}],
    [
      'another hour, from which a new reminder counts',
      {date: iso(13, 12), start: iso(13, 12), end: iso(13, 13)},
      {type: 'reminders', reminders: [before(30, iso(12, 9, 30)), fixed]},
      {reminders: [before(30, iso(13, 11, 30)), fixed]},
    ],
  ])('%s', (_what, news, action, change) => {
    const workspace = boat('anna', 'ben', 'carl', 'dora')
    const current = {...event, ...news}
    expect(toEventChange(payloadOf({event, current, workspace}, action))).toMatchObject(change)
  })
})

describe('attendees', () => {
  const event = makeEvent({workspaceId: 'boat', attendees: ['anna', 'gone']})
  const retitled = (workspace?: Workspace) => payloadOf({event, workspace}, retitle('Regatta'))
  test.each<[string, Workspace | undefined, string[]]>([
    ['members only', boat('anna', 'me'), ['anna']],
    ['nobody in a project of one', boat('me'), []],
    ['all, when the members are unknown', {id: 'boat', name: 'Boat'}, ['anna', 'gone']],
    ['all, when the project is not on the device', undefined, ['anna', 'gone']],
  ])('%s', (_situation, workspace, attendees) => {
    expect(retitled(workspace)).toMatchObject({workspaceId: 'boat', attendees, changes: ['title']})
  })

  test('stay as far as they are members of another project', () => {
    const {attendeeIds, workspaceId} = edit(
      {event},
      {type: 'workspace', workspace: boat('gone', 'me')},
    )
    expect([workspaceId, attendeeIds]).toEqual(['boat', ['gone']])
    expect(edit({event}, {type: 'workspace', workspace: null}).attendeeIds).toEqual([])
  })
})

describe('a repeat', () => {
  const rule: EventFormAction = {type: 'rule', rule: daily}

  test('of a new event never starts in the past', () => {
    expect(payloadOf({draft: {date: at(2), start: '09:00', end: '09:30'}}, rule)).toMatchObject({
      date: '2026-03-11',
      recurring: {rrule: daily.rrule, dtstart: '2026-03-11T09:00:00'},
    })
  })

  test('that would begin in the past begins on the next of its days', () => {
    const weekly: EventFormAction = {
      type: 'rule',
      rule: {...daily, rrule: 'FREQ=WEEKLY;BYDAY=MO', dtstart: '2026-03-02T09:00:00'},
    }
    const draft = {title: 'Yoga', date: at(2), start: '09:00', end: '09:30'}
    expect(payloadOf({draft}, weekly)).toMatchObject({
      date: '2026-03-16',
      recurring: {dtstart: '2026-03-16T09:00:00'},
    })
  })

  test.each([
    ['without a repeat', null, '2026-03-02'],
    ['with another repeat', 'FREQ=WEEKLY;BYDAY=MO', '2026-03-16'],
  ])('that is only looked at leaves the chosen past day, %s', (_what, rrule, date) => {
    const yearly = {...daily, rrule: 'FREQ=YEARLY;BYMONTH=3;BYMONTHDAY=2'}
    const next = rrule === null ? null : {...daily, rrule}
    const looked = payloadOf(
      {selectedDate: at(2, 9)},
      {type: 'rule', rule: yearly},
      {type: 'rule', rule: next},
    )
    expect(looked.date).toBe(date)
  })

  const one: EventFormAction = {type: 'change', fields: {isWholeSeries: false}}
  test.each<[string, EventFormAction[], Date]>([
    ['its own day again', [whole, one], at(5)],
    ['the day that was chosen meanwhile', [whole, {type: 'day', day: at(14)}, one], at(14)],
  ])('leaves an occurrence, after a look at the whole series, %s', (_what, actions, day) => {
    expect(edit({event: occurrence(5)}, ...actions).day).toEqual(day)
  })

  test('of a new event keeps its hour by the clock of where it is saved', () => {
    const zone = jest.spyOn(deviceLocales, 'getCalendarTimeZone').mockReturnValue('Asia/Tokyo')
    expect(payloadOf({}, rule).recurring).toMatchObject({timezone: 'Asia/Tokyo'})
    expect(payloadOf({event: occurrence()}, whole).recurring).toEqual(daily)
    zone.mockRestore()
  })

  test('leaves one past occurrence where it is, and is sent for all of them only', () => {
    const one = payloadOf({event: occurrence(5)}, retitle('Regatta'))
    expect(one).toMatchObject({date: '2026-03-05', recurring: undefined, changes: ['title']})
    const all = payloadOf({event: occurrence(5)}, retitle('Regatta'), whole)
    expect(all).toMatchObject({recurring: daily, changes: ['title']})
    const moved = payloadOf({event: occurrence(5)}, whole, {
      type: 'hours',
      start: '12:00',
      end: '13:00',
    })
    expect(moved).toMatchObject({date: '2026-03-11', recurring: {dtstart: '2026-03-11T12:00:00'}})
  })

  test('by itself keeps its two days in order', () => {
    const simpleRecurrence = {frequency: 'daily', timezone: 'Europe/Berlin'} as const
    const event = makeEvent({simpleRecurrence: {...simpleRecurrence, until: '2026-03-20'}})
    expect(payloadOf({event}, {type: 'day', day: at(24)})).toMatchObject({
      date: '2026-03-20',
      simpleRecurrence: {...simpleRecurrence, until: '2026-03-24'},
    })
  })

  test('holds reminders as distances, and gives them a time when it is taken back', () => {
    const reminders: Reminder[] = [
      {kind: 'before', offsetMinutes: 15},
      {kind: 'after', offsetMinutes: 30},
    ]
    const chosen: EventFormAction = {type: 'reminders', reminders}
    const fixed: EventFormAction = {
      type: 'reminders',
      reminders: [{kind: 'absolute', remindAt: iso(11, 12)}],
    }
    const draft = {title: 'Race', date: at(12), start: '10:00'}
    expect(payloadOf({draft}, fixed, rule).reminders).toEqual([])
    expect(edit({draft}, rule, chosen).reminders).toEqual(reminders)
    expect(payloadOf({draft}, rule, chosen).reminders).toMatchObject(reminders)
    expect(payloadOf({event: occurrence()}, chosen).reminders).toMatchObject([
      {kind: 'before', remindAt: iso(12, 9, 45)},
      {kind: 'after', offsetMinutes: 30},
    ])
    expect(payloadOf({draft}, rule, chosen, {type: 'rule', rule: null}).reminders).toMatchObject([
      {kind: 'before', remindAt: iso(12, 9, 45)},
      {kind: 'after', remindAt: iso(11, 10, 37)},
    ])
  })
})

test('an event whose editor was open during a flight stays at its moment', () => {
  const evening: EventFormAction = {type: 'hours', start: '20:00', end: '21:30'}
  const weekly = {...daily, rrule: 'FREQ=WEEKLY;BYDAY=TH'}
  const form = edit({}, {type: 'day', day: at(12)}, evening, {type: 'rule', rule: weekly})
  expect(convertFormTimeZone(form, 'America/New_York')).toMatchObject({
    day: at(13),
    start: '01:00',
    end: '02:30',
    recurring: {rrule: 'FREQ=WEEKLY;BYDAY=FR'},
  })
})

test.each<[string, Reminder[], boolean, (string | undefined)[]]>([
  [
    'the first of each kind',
    [
      {kind: 'before', offsetMinutes: 15},
      {kind: 'before', offsetMinutes: 60},
    ],
    true,
    [iso(12, 9, 45)],
  ],
  [
    'no second one at the same time',
    [
      {kind: 'absolute', remindAt: iso(12, 9, 45)},
      {kind: 'before', offsetMinutes: 15},
      {kind: 'before', offsetMinutes: 30},
    ],
    true,
    [iso(12, 9, 45), iso(12, 9, 30)],
  ],
  [
    'those of a whole day as they are',
    [{kind: 'before', offsetMinutes: 15, remindAt: iso(11, 20)}],
    false,
    [iso(11, 20)],
  ],
  ['none without a time', [{kind: 'after', offsetMinutes: 15}], true, []],
])('of the reminders are saved: %s', (_what, reminders, hasTime, times) => {
  const saved = prepareEventReminders(reminders, at(12, 10), hasTime)
  expect(saved.map(({remindAt}) => remindAt)).toEqual(times)
})

describe('a dictation', () => {
  const say = (fields: object): EventFormAction => ({type: 'dictate', fields})
  test('changes what it names and nothing else', () => {
    const event = wholeDay()
    const before = edit({event})
    expect(edit({event}, say({location: 'Pier'}))).toEqual({...before, location: 'Pier'})
    expect(edit({event}, say({date: 'some day', type: null}))).toEqual(before)
    expect(edit({event: makeEvent()}, say({end: null})).allDay).toBe(true)
  })

  test.each([
    ['a start', {start: '17:00'}, {start: '17:00', end: '18:30'}],
    ['a start and an end', {start: '17:00', end: '17:15'}, {start: '17:00', end: '17:15'}],
    ['an end', {end: '16:00'}, {start: '14:30', end: '16:00'}],
  ])('that names %s', (_what, fields, hours) => {
    const event = makeEvent({start: '14:30', end: '16:00'})
    expect(edit({event}, say(fields))).toMatchObject(hours)
  })

  test('of a repeat begins where its rule does, unless the form is under way', () => {
    const rrule = 'FREQ=WEEKLY;BYDAY=FR'
    const recurring = {rrule, dtstart: '2026-03-12T09:00', timezone: 'UTC'}
    const first = edit({}, say({title: 'Yoga', recurring}))
    expect(first).toMatchObject({day: at(13), start: '09:00', end: '09:30'})
    const later = edit({}, say({title: 'Yoga'}), say({recurring}))
    expect(later.day).toEqual(at(11))
  })

  test.each<[string, object, object]>([
    ['the rule alone names', {}, {allDay: false, start: '09:00'}],
    ['the rule and the start name', {start: '09:00'}, {allDay: false, start: '09:00'}],
    ['is cleared', {start: null, end: null}, {allDay: true}],
  ])('of a repeat ends all-day for the time that %s', (_where, fields, expected) => {
    const recurring = {rrule: 'FREQ=DAILY', dtstart: '2026-03-12T09:00:00.000', timezone: 'UTC'}
    const form = edit({event: wholeDay()}, say({recurring, ...fields}))
    expect(form).toMatchObject({day: at(12), ...expected})
  })

  test('that clears the form keeps its project and turns to the whole series', () => {
    const event = {...occurrence(), workspaceId: 'boat', url: 'https://boat.test'}
    expect(edit({event}, {type: 'clear', selectedDate: at(20)})).toMatchObject({
      title: '',
      day: at(20),
      start: '10:15',
      end: '10:45',
      url: '',
      workspaceId: 'boat',
      recurring: null,
      isWholeSeries: true,
    })
  })
})

test.each<[string, boolean, Partial<EventFormSource>, EventFormAction[]]>([
  ['a title', true, {}, [retitle('Race')]],
  ['another time for nothing yet', false, {}, [{type: 'day', day: at(14)}]],
  ['a text without a title', true, {}, [{type: 'change', fields: {description: 'Bring water'}}]],
  ['another scope alone', false, {event: occurrence(5)}, [whole]],
  [
    'a call made of an event',
    true,
    {event: makeEvent()},
    [{type: 'change', fields: {type: 'call'}}],
  ],
])('closing would lose something: %s, %s', (_what, isLost, source, actions) => {
  expect(isChanged(edit(source, ...actions), edit(source), now)).toBe(isLost)
})

test.each<[string, Partial<EventFormSource>, Partial<EventFormSource>, boolean]>([
  [
    'the same event after a sync',
    {event: makeEvent()},
    {event: makeEvent({title: 'Regatta'})},
    true,
  ],
  ['a ticking clock', {selectedDate: now}, {selectedDate: at(11, 10, 8)}, true],
  ['another draft', {draft: {title: 'Race'}}, {draft: {title: 'Swim'}}, false],
  ['a slot drawn at another time', {draft: {start: '10:00'}}, {draft: {start: '11:00'}}, true],
  ['another occurrence', {event: occurrence(12)}, {event: occurrence(13)}, false],
])('is it still the same form: %s', (_situation, before, after, isSame) => {
  const keyOf = (source: Partial<EventFormSource>) =>
    getEventFormKey({selectedDate: at(11), ...source})
  expect(keyOf(before) === keyOf(after)).toBe(isSame)
})

test.each([
  ['one after the other', true],
  ['at once, without a connection', false],
])(
  'two people change one event, one its title, one its time: both stay, %s',
  async (_when, isOnline) => {
    const world = createStoreWorld()
    const [anna, boris] = [world.addDevice(), world.addDevice()]
    await anna.start()
    await boris.start()
    await anna.data.createEvent({title: 'Race', date: '2025-03-12', start: '10:00', end: '11:00'})
    await world.clock.advance(20_000)

    const open = (device: typeof anna) => {
      const event = device.data.events[0]!
      const time = new Date(world.clock.now())
      const filled = fillEventForm({event, selectedDate: time}, time)
      return (action: EventFormAction) => {
        const form = eventFormReducer(filled, {...action, now: time})
        const payload = buildEventPayload(form, {event, workspace: null}, time, filled)
        return device.data.updateEvent({...toEventChange(payload), id: event.id})
      }
    }
    const [saveTitle, saveTime] = [open(anna), open(boris)]
    anna.setOnline(isOnline)
    boris.setOnline(isOnline)
    await saveTitle(retitle('Regatta'))
    await world.clock.advance(20_000)
    await saveTime({type: 'hours', start: '14:00', end: '15:30'})
    anna.setOnline(true)
    await world.clock.advance(60_000)
    boris.setOnline(true)
    await world.clock.advance(20_000)
    for (const device of [anna, boris]) {
      expect(device.data.events).toMatchObject([
        {title: 'Regatta', start: '2025-03-12T13:00:00.000Z', end: '2025-03-12T14:30:00.000Z'},
      ])
      expect(device.data.events).toHaveLength(1)
    }
  },
)

test('one occurrence becomes a call, the others stay events', async () => {
  const world = createStoreWorld()
  const device = world.addDevice()
  await device.start()
  const rule = {...daily, rrule: 'FREQ=DAILY;COUNT=2', dtstart: '2025-03-12T10:00:00'}
  await device.data.createEvent({
    title: 'Race',
    date: '2025-03-12',
    start: '10:00',
    recurring: rule,
  })
  await world.clock.advance(20_000)
  const event = device.data.events[0]!
  const payload = payloadOf({event}, {type: 'change', fields: {type: 'call'}})
  await device.data.updateEvent(toEventChange(payload) as {id: string})
  await device.data.refreshEvents()
  expect(device.data.events.map(({type}) => type)).toEqual(['call', 'event'])
})
