import {
  type RecurringRule,
  type Reminder,
  type Task,
  TaskPriority,
  type Workspace,
} from '@/data/types'
import {toLocalDateTimeSeconds} from '@/i18n/dates'
import {deviceLocales} from '@/platform/locales'
import {fillTaskForm, getTaskFormKey, convertFormTimeZone, type TaskFormSource} from './taskForm'
import {type TaskFormAction, taskFormReducer} from './taskFormReducer'
import {hasUnsupportedDeadline} from './seriesDeadline'
import {toTaskChange} from './taskChange'
import {buildTaskPayload, isChanged} from './taskPayload'

const now = new Date(2026, 2, 11, 9, 30)
const at = (day: number, hour = 0, minute = 0) => new Date(2026, 2, day, hour, minute)
const iso = (day: number, hour = 0, minute = 0) => at(day, hour, minute).toISOString()

const makeTask = (fields: Partial<Task> = {}): Task => ({
  id: 'milk',
  title: 'Buy milk',
  reminders: [],
  ...fields,
})
const rule = (rrule: string, day = 11): RecurringRule => ({
  rrule,
  dtstart: toLocalDateTimeSeconds(at(day, 10)),
  timezone: 'Europe/Berlin',
})
const occurrence = (fields: Partial<Task> = {}) =>
  makeTask({
    seriesId: 'series',
    occurrenceAt: iso(8, 10),
    isVirtual: true,
    scheduledAt: iso(8, 10),
    scheduledHasTime: true,
    recurring: rule('FREQ=DAILY;INTERVAL=1', 1),
    ...fields,
  })
const simple = (until?: string) => ({frequency: 'daily', timezone: 'Europe/Berlin', until}) as const

const edit = (source: Partial<TaskFormSource>, ...actions: TaskFormAction[]) =>
  actions.reduce(
    (form, action) => taskFormReducer(form, {...action, now}),
    fillTaskForm({task: null, ...source}, now),
  )
const payloadOf = (
  source: Partial<TaskFormSource> & {current?: Task},
  ...actions: TaskFormAction[]
) =>
  buildTaskPayload(
    edit(source, ...actions),
    {task: null, ...source, workspace: null, assignee: null, assigneeAgent: null},
    now,
    edit(source),
  )
const schedule = (date: Date, hasTime: boolean): TaskFormAction => ({
  type: 'date',
  target: 'scheduled',
  date,
  hasTime,
})

describe('a simple repeat', () => {
  test.each([
    ['starts and ends in order', at(15, 14), true, '2026-03-13', at(13, 14), '2026-03-15'],
    ['whose last day has passed', at(15, 14), true, '2026-03-05', at(11, 14), '2026-03-15'],
    ['whose last day has passed, today', at(11), false, '2026-03-05', at(11), '2026-03-11'],
    ['that began in the past', at(9, 10), true, '2026-03-20', at(11, 10), '2026-03-20'],
    ['without an end', at(12), false, undefined, at(12), undefined],
  ])('%s', (_situation, date, hasTime, until, start, end) => {
    const form = edit({task: makeTask({simpleRecurrence: simple(until)})}, schedule(date, hasTime))
    expect(form.scheduledAt).toEqual(start)
    expect(form.simpleRecurrence?.until).toBe(end)
  })

  test('keeps its zone and its last day with another frequency, and takes both days of a range', () => {
    const task = makeTask({
      scheduledAt: iso(12, 15),
      scheduledHasTime: true,
      simpleRecurrence: {frequency: 'yearly', timezone: 'Asia/Tokyo', until: '2026-03-20'},
    })
    const monthly = edit({task}, {type: 'simpleRule', rule: rule('FREQ=MONTHLY;BYMONTHDAY=12')})
    expect(monthly.simpleRecurrence).toEqual({
      frequency: 'monthly',
      timezone: 'Asia/Tokyo',
      until: '2026-03-20',
    })
    const ranged = edit(
      {task},
      {type: 'simpleRange', startDate: at(18), endDate: at(14), mode: 'daily'},
    )
    expect(ranged.scheduledAt).toEqual(at(14, 15))
    expect(ranged.simpleRecurrence).toEqual({
      frequency: 'daily',
      timezone: 'Asia/Tokyo',
      until: '2026-03-18',
    })
    expect(edit({task}, {type: 'simpleRule', rule: null}).simpleRecurrence).toBeNull()
  })
})

describe('a rule', () => {
  test.each<[string, Partial<Task>, string, Partial<Task>]>([
    [
      'moves a start in the past to today, and no other date',
      {scheduledAt: iso(9, 10), scheduledHasTime: true, deadline: iso(10)},
      '2026-03-11T10:00:00',
      {scheduledAt: iso(11, 10), deadline: iso(10)},
    ],
    [
      'counts from the deadline when there is nothing else',
      {deadline: iso(10, 18), deadlineHasTime: true},
      '2026-03-11T18:00:00',
      {deadline: iso(11, 18)},
    ],
    ['starts now without a date', {}, '2026-03-11T09:30:00', {}],
  ])('%s', (_situation, draft, dtstart, dates) => {
    const payload = payloadOf(
      {task: draft as TaskFormSource['task']},
      {type: 'rule', rule: rule('FREQ=DAILY', 1)},
    )
    expect(payload.recurring?.dtstart).toBe(dtstart)
    expect(payload.scheduledAt?.toISOString()).toBe(dates.scheduledAt)
    expect(payload.deadline?.toISOString()).toBe(dates.deadline)
  })

  test.each([
    [['FREQ=YEARLY;BYMONTH=3;BYMONTHDAY=9', ''], at(9, 10)],
    [['FREQ=YEARLY;BYMONTH=3;BYMONTHDAY=9', 'FREQ=DAILY;INTERVAL=1'], at(11, 10)],
  ])('%s after a past day starts on %s', (rules, start) => {
    const choices = rules.map(rrule => ({type: 'rule' as const, rule: rrule ? rule(rrule) : null}))
    expect(payloadOf({}, schedule(at(9, 10), true), ...choices).scheduledAt).toEqual(start)
  })

  test('after a past day gets its time by dictation', () => {
    const form = edit(
      {},
      schedule(at(9), false),
      {type: 'rule', rule: rule('FREQ=YEARLY;BYMONTH=3;BYMONTHDAY=9')},
      {type: 'dictate', fields: {recurring: rule('FREQ=DAILY')}},
    )
    expect(form).toMatchObject({scheduledAt: at(11, 10), scheduledHasTime: true})
  })

  test('after a past day of another weekday stays when a title is dictated', () => {
    const weekly = {type: 'rule' as const, rule: rule('FREQ=WEEKLY;BYDAY=WE')}
    const spoken: TaskFormAction = {type: 'dictate', fields: {title: 'Bread'}}
    const form = edit({}, schedule(at(9), false), weekly, spoken)
    expect(form.recurring?.rrule).toBe(weekly.rule.rrule)
  })

  test('that is only looked at leaves a past day, even if a deadline was refused meanwhile', () => {
    const form = edit(
      {},
      schedule(at(9, 10), true),
      {type: 'rule', rule: rule('FREQ=YEARLY;BYMONTH=3;BYMONTHDAY=9')},
      {type: 'date', target: 'deadline', date: at(15), hasTime: false},
      {type: 'revertDeadline', filled: null},
      {type: 'rule', rule: null},
    )
    expect(form).toMatchObject({scheduledAt: at(9, 10), deadline: null})
  })

  test('of a new task keeps its hour by the clock of where it is saved', () => {
    const zone = jest.spyOn(deviceLocales, 'getCalendarTimeZone').mockReturnValue('Asia/Tokyo')
    const {recurring} = payloadOf({}, {type: 'rule', rule: rule('FREQ=DAILY')})
    expect(recurring?.timezone).toBe('Asia/Tokyo')
    zone.mockRestore()
  })

  test('of a form that is open during a flight goes along when its time is one of another day', () => {
    const weekly = rule('FREQ=WEEKLY;BYDAY=TH')
    const form = edit({}, schedule(at(13, 1), true), {type: 'rule', rule: weekly})
    expect(convertFormTimeZone(form, 'America/New_York').recurring?.rrule).toBe(
      'FREQ=WEEKLY;BYDAY=FR',
    )
    expect(convertFormTimeZone(form, 'Europe/Madrid')).toEqual(form)
  })

  test.each<[string, string, Date, boolean]>([
    ['its hour', '2026-03-12T09:00:00', at(12, 9), true],
    ['a day that is over, and its hour', '2026-03-10T09:00:00', at(11, 9), true],
    ['its day', '2026-03-12', at(12), false],
  ])('that was spoken without another date says %s', (_what, dtstart, scheduledAt, hasTime) => {
    const recurring = {...rule('FREQ=DAILY'), dtstart}
    const start = {scheduledAt, scheduledHasTime: hasTime}
    expect(payloadOf({task: {title: 'Stretch', recurring}})).toMatchObject(start)
    expect(payloadOf({}, {type: 'dictate', fields: {recurring}})).toMatchObject(start)
  })

  test.each([
    ['a monthly rule of the old day', 'FREQ=MONTHLY;BYMONTHDAY=12', 'FREQ=MONTHLY;BYMONTHDAY=20'],
    ['a monthly rule of its own day', 'FREQ=MONTHLY;BYMONTHDAY=1', 'FREQ=MONTHLY;BYMONTHDAY=1'],
    ['its weekday', 'FREQ=WEEKLY;BYDAY=TH', 'FREQ=WEEKLY;BYDAY=FR'],
    ['its weekday among others', 'FREQ=WEEKLY;BYDAY=WE,TH', 'FREQ=WEEKLY;BYDAY=WE,FR'],
    ['weekdays that hold the new day', 'FREQ=WEEKLY;BYDAY=TH,FR', 'FREQ=WEEKLY;BYDAY=TH,FR'],
    ['another weekday', 'FREQ=WEEKLY;BYDAY=MO', 'FREQ=WEEKLY;BYDAY=MO'],
  ])('when the user moves the date: %s', (_situation, before, after) => {
    const form = edit(
      {},
      schedule(at(12, 10), true),
      {type: 'rule', rule: rule(before)},
      schedule(at(20, 8), true),
    )
    expect(form.recurring).toEqual({...rule(after), dtstart: '2026-03-20T08:00:00'})
  })

  const reminders: Reminder[] = [
    {kind: 'before', offsetMinutes: 15, remindAt: iso(12, 9)},
    {kind: 'absolute', remindAt: iso(12, 8)},
  ]
  test.each([
    ['with a time: those that are a distance', true, ['before']],
    ['without a time: none', false, []],
  ])('leaves of the reminders, %s', (_situation, hasTime, kinds) => {
    const form = edit(
      {},
      schedule(at(12, 10), hasTime),
      {type: 'reminders', reminders},
      {type: 'rule', rule: rule('FREQ=DAILY')},
    )
    expect(form.reminders.map(({kind}) => kind)).toEqual(kinds)
  })

  test('taken back, leaves a reminder that knows when to fire', () => {
    const payload = payloadOf(
      {},
      schedule(at(12, 10), true),
      {type: 'rule', rule: rule('FREQ=DAILY')},
      {type: 'reminders', reminders: [{kind: 'before', offsetMinutes: 60}]},
      {type: 'rule', rule: null},
    )
    expect(payload.reminders).toEqual([{kind: 'before', offsetMinutes: 60, remindAt: iso(12, 9)}])
  })
})

describe('reminders that are read after the form was opened', () => {
  const task = makeTask({reminders: undefined})
  const stored: Reminder[] = [
    {kind: 'before', offsetMinutes: 15, remindAt: iso(12, 9)},
    {kind: 'absolute', remindAt: iso(12, 8)},
  ]
  const own: Reminder = {kind: 'before', offsetMinutes: 60, remindAt: iso(12, 7)}
  const read: TaskFormAction = {type: 'storedReminders', reminders: stored}
  const choose = (...reminders: Reminder[]): TaskFormAction => ({type: 'reminders', reminders})
  test.each<[string, TaskFormAction[], Reminder[] | undefined]>([
    ['never came: they are left alone', [], undefined],
    ['fill an untouched form', [read], stored],
    ['leave the kind that the user set', [choose(own), read], [own, stored[1]!]],
    ['leave the kind that the user removed', [choose(own), choose(), read], [stored[1]!]],
    ['come too late for a form that knows them', [read, choose(own), read], [own]],
  ])('%s', (_situation, actions, expected) => {
    expect(payloadOf({task}, ...actions).reminders).toEqual(expected)
  })
})

describe('what is handed out', () => {
  test('a new task, with the default date', () => {
    const source = {defaultScheduledAt: at(11)}
    const typed: TaskFormAction = {type: 'change', fields: {title: '  Buy milk '}}
    expect(payloadOf(source, typed)).toEqual({
      title: 'Buy milk',
      priority: 'none',
      scheduledAt: at(11),
      scheduledHasTime: false,
      deadline: null,
      deadlineHasTime: false,
      durationMinutes: null,
      simpleRecurrence: null,
      recurring: null,
      workspaceId: null,
      workspace: null,
      assigneeId: null,
      assignee: null,
      reminders: [],
      status: 'today',
    })
  })

  test('a subtask stays in the project of its parent', () => {
    const parentTask = makeTask({workspace: {id: 'home'} as Workspace})
    expect(payloadOf({parentTask})).toMatchObject({parentId: 'milk', workspaceId: 'home'})
  })

  test('a saved task keeps its status', () => {
    const payload = payloadOf({task: makeTask({status: 'upcoming'})})
    expect(payload.id).toBe('milk')
    expect(payload).not.toHaveProperty('status')
    expect(payload).not.toHaveProperty('seriesId')
  })

  test('an occurrence names its series, and an overdue one comes to today', () => {
    expect(payloadOf({task: occurrence()})).toMatchObject({
      seriesId: 'series',
      occurrenceAt: iso(8, 10),
      isVirtual: true,
      scheduledAt: at(11, 10),
      recurring: {dtstart: '2026-03-01T10:00:00'},
    })
  })

  test('an agent takes the place of the person', () => {
    const payload = payloadOf(
      {task: makeTask({assigneeId: 'anna'})},
      {type: 'agent', agentId: 'scout'},
    )
    expect(payload).toMatchObject({assigneeId: null, assigneeAgentId: 'scout'})
  })
})

test.each<[string, Partial<Workspace> | null, string | null]>([
  ['whose members include the person', {members: [{userId: 'anna'}]}, 'anna'],
  ['of other people', {members: [{userId: 'boris'}]}, null],
  ['without a list of members', {}, 'anna'],
  ['that is none', null, null],
])('another project, %s', (_situation, workspace, assigneeId) => {
  const form = edit(
    {task: makeTask({assigneeId: 'anna'})},
    {type: 'workspace', workspace: workspace && ({id: 'home', ...workspace} as Workspace)},
  )
  expect(form.assigneeId).toBe(assigneeId)
})

test('a dictation changes what it names and nothing else', () => {
  const task = makeTask({priority: 'high', durationMinutes: 30})
  const form = edit(
    {task},
    {type: 'dictate', fields: {scheduledAt: '2026-03-12T00:00:00.000', scheduledHasTime: false}},
  )
  expect(form).toEqual({...edit({task}), scheduledAt: at(12)})
  expect(edit({task}, {type: 'dictate', fields: {priority: null}}).priority).toBe('none')
})

test.each<[string, string, object]>([
  ['the hour of a rule', '2026-03-12T09:00', {scheduledAt: at(14, 9), scheduledHasTime: true}],
  ['none from a rule of whole days', '2026-03-12', {scheduledAt: at(14), scheduledHasTime: false}],
])('a task that has only a day gets, by dictation, %s', (_what, dtstart, expected) => {
  const recurring = {rrule: 'FREQ=DAILY', dtstart, timezone: 'UTC'}
  const form = edit({}, schedule(at(14), false), {type: 'dictate', fields: {recurring}})
  expect(form).toMatchObject(expected)
})

describe('what closing would lose', () => {
  const retitle = (title: string): TaskFormAction => ({type: 'change', fields: {title}})
  const repeat: TaskFormAction = {type: 'rule', rule: rule('FREQ=DAILY')}
  const remind = (...reminders: Reminder[]): TaskFormAction => ({type: 'reminders', reminders})
  const scope: TaskFormAction = {type: 'change', fields: {isWholeSeries: true}}
  const timed = makeTask({scheduledAt: iso(12, 10), scheduledHasTime: true})
  test.each<[string, boolean, Partial<TaskFormSource>, TaskFormAction[]]>([
    ['a new title', true, {}, [retitle('Bread')]],
    ['blanks for a title', false, {}, [retitle('  ')]],
    [
      'a title that was typed back',
      false,
      {task: makeTask()},
      [retitle('Bread'), retitle('Buy milk')],
    ],
    ['a removed title', true, {task: makeTask()}, [retitle('')]],
    ['the default date', false, {defaultScheduledAt: at(11)}, []],
    ['another day', true, {task: timed}, [schedule(at(13, 10), true)]],
    ['another hour', true, {task: timed}, [schedule(at(12, 11), true)]],
    ['the same date again', false, {task: timed}, [schedule(at(12, 10), true)]],
    ['a repeat', true, {task: timed}, [repeat]],
    ['a repeat of nothing yet', false, {}, [repeat]],
    ['a reminder', true, {task: timed}, [remind({kind: 'before', offsetMinutes: 5})]],
    [
      'another project',
      true,
      {task: makeTask()},
      [{type: 'workspace', workspace: {id: 'home'} as Workspace}],
    ],
    ['an agent', true, {task: makeTask()}, [{type: 'agent', agentId: 'scout'}]],
    ['an overdue occurrence, moved to today by itself', false, {task: occurrence()}, []],
    ['a scope without a change', false, {task: occurrence()}, [scope]],
  ])('%s: %s', (_what, isLost, source, actions) => {
    expect(isChanged(edit(source, ...actions), edit(source), now)).toBe(isLost)
  })

  test('is nothing when only the day has changed under a repeat', () => {
    const filled = edit({task: occurrence()})
    const tomorrow = at(12, 8)
    const typed = taskFormReducer(filled, {...retitle(filled.title), now: tomorrow})
    expect(typed.scheduledAt).not.toEqual(filled.scheduledAt)
    expect(isChanged(typed, filled, tomorrow)).toBe(false)
  })
})

test.each<[string, TaskFormSource, TaskFormSource, boolean]>([
  ['the same task after a sync', {task: makeTask()}, {task: makeTask({title: 'Oat milk'})}, true],
  ['another task', {task: makeTask()}, {task: makeTask({id: 'bread'})}, false],
  [
    'an occurrence that got a record of its own',
    {task: occurrence({id: 'generated'})},
    {task: occurrence({id: 'stored', isVirtual: false})},
    true,
  ],
  ['a ticking default date', {task: null, defaultScheduledAt: now}, {task: null}, true],
  ['an equal draft', {task: {title: 'Milk'}}, {task: {title: 'Milk'}}, true],
  ['another draft', {task: {title: 'Milk'}}, {task: {title: 'Bread'}}, false],
  ['another parent', {task: null, parentTask: makeTask()}, {task: null}, false],
])('is it still the same form: %s', (_situation, before, after, isSame) => {
  expect(getTaskFormKey(before) === getTaskFormKey(after)).toBe(isSame)
})

describe('what a saved task is changed by', () => {
  const reminder = {kind: 'before' as const, offsetMinutes: 15, remindAt: iso(12, 9, 45)}
  const saved = makeTask({
    priority: TaskPriority.High,
    scheduledAt: iso(12, 10),
    scheduledHasTime: true,
    reminders: [reminder],
  })

  test.each<[string, TaskFormAction[], object]>([
    ['nothing', [], {id: 'milk'}],
    [
      'its duration alone',
      [{type: 'change', fields: {durationMinutes: 30}}],
      {id: 'milk', durationMinutes: 30},
    ],
    [
      'its day, and the reminder before it',
      [schedule(at(14, 10), true)],
      {
        id: 'milk',
        scheduledAt: iso(14, 10),
        scheduledHasTime: true,
        reminders: [{...reminder, remindAt: iso(14, 9, 45), date: iso(14, 10)}],
      },
    ],
    [
      'its day, without a time',
      [schedule(at(14), false)],
      {
        id: 'milk',
        scheduledAt: iso(14),
        scheduledHasTime: false,
        reminders: [{...reminder, remindAt: iso(14, 9, 45)}],
      },
    ],
    [
      'its day, and then its time',
      [schedule(at(14), false), schedule(at(15, 12), true)],
      {
        id: 'milk',
        scheduledAt: iso(15, 12),
        scheduledHasTime: true,
        reminders: [{...reminder, remindAt: iso(15, 11, 45), date: iso(15, 12)}],
      },
    ],
  ])('%s', (_what, actions, change) => {
    expect(toTaskChange(payloadOf({task: saved}, ...actions))).toEqual(change)
  })

  test('a reminder that somebody has chosen since the form was opened moves with the task', () => {
    const current = {...saved, reminders: [{...reminder, offsetMinutes: 60, remindAt: iso(12, 9)}]}
    const payload = payloadOf({task: saved, current}, schedule(at(14, 10), true))
    expect(payload.reminders).toMatchObject([{offsetMinutes: 60, remindAt: iso(14, 9)}])
  })

  test.each<[string, Partial<Task>, boolean, string | undefined, Partial<Task>]>([
    ['an overdue occurrence that is saved: to today', {}, false, iso(11, 10), {}],
    ['one that somebody has moved since: not at all', {}, false, undefined, {scheduledAt: iso(20)}],
    [
      'one that somebody has moved into the past: not at all',
      {scheduledAt: iso(20)},
      false,
      undefined,
      {scheduledAt: iso(9)},
    ],
    ['its whole series: not at all', {}, true, undefined, {}],
    ['one that is done: not at all', {completedAt: iso(8, 11)}, false, undefined, {}],
  ])('moves %s', (_what, fields, isWholeSeries, scheduledAt, changes) => {
    const scope: TaskFormAction = {type: 'change', fields: {isWholeSeries}}
    const task = occurrence(fields)
    const payload = payloadOf({task, current: {...task, ...changes}}, scope)
    expect(toTaskChange(payload).scheduledAt).toBe(scheduledAt)
  })

  test('moves the last day of a repeat along with its first', () => {
    const overdue = makeTask({scheduledAt: iso(9, 10), scheduledHasTime: true})
    const task = {...overdue, simpleRecurrence: simple('2026-03-10')}
    expect(toTaskChange(payloadOf({task}))).toMatchObject({
      scheduledAt: iso(11, 10),
      simpleRecurrence: simple('2026-03-11'),
    })
  })

  test('its day, which a reminder without a distance outlasts', () => {
    const reminders: Reminder[] = [{kind: 'before', remindAt: iso(12, 9, 45)}]
    const moved = payloadOf({task: {...saved, reminders}}, schedule(at(14, 10), true))
    expect(moved.reminders).toEqual(reminders)
  })

  test('a series can hold no deadline', () => {
    const filled = edit({task: occurrence()})
    const whole = {...filled, isWholeSeries: true}
    const fresh = edit({}, schedule(at(14, 10), true))
    const repeating = {...fresh, recurring: filled.recurring}
    const due = {...repeating, deadline: at(15, 10)}
    expect([
      hasUnsupportedDeadline(filled, whole, filled),
      hasUnsupportedDeadline(repeating, due, null),
      hasUnsupportedDeadline({...fresh, deadline: due.deadline}, due, null),
      hasUnsupportedDeadline(due, {...due, title: 'Milk'}, null),
      hasUnsupportedDeadline({...due, isWholeSeries: true}, {...whole, deadline: at(16, 10)}, due),
    ]).toEqual([false, true, true, false, true])
  })
})
