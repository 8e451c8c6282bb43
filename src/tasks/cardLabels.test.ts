import type {Reminder, Task} from '@/data/types'
import {i18n} from '@/i18n/i18n'
import {
  getTaskOverdueCardLabel,
  getTaskRecurrenceLabel,
  getTaskReminderCardLabel,
  getTaskSubtaskCount,
} from './cardLabels'
import {taskMetaCopy} from './copy'

const SECOND = 1000
const MINUTE = 60 * SECOND
const HOUR = 60 * MINUTE
const now = new Date(2026, 2, 30, 15, 20).getTime()

beforeEach(() => i18n.setLanguage('en'))

const rule = (rrule: string) => ({rrule, dtstart: '2026-03-11T10:00:00', timezone: 'UTC'})
const simple = (frequency: 'weekly' | 'yearly') => ({frequency, timezone: 'UTC'})

test.each<[string, Partial<Task>, string | undefined]>([
  ['no recurrence', {}, undefined],
  ['a simple repeat', {simpleRecurrence: simple('yearly')}, 'Once a year'],
  ['a simple weekly repeat', {simpleRecurrence: simple('weekly')}, 'Once a week'],
  [
    'a simple repeat beside a rule',
    {simpleRecurrence: simple('yearly'), recurring: rule('FREQ=DAILY')},
    'Once a year',
  ],
  ['days of the week', {recurring: rule('FREQ=WEEKLY;BYDAY=MO, WE,FR')}, 'Mo, We, Fr'],
  [
    'weekdays converted from another time zone',
    {
      recurring: {...rule('FREQ=WEEKLY;BYDAY=SU,WE'), timezone: 'America/New_York'},
      occurrenceAt: '2025-03-13T01:00:00.000Z',
    },
    'Mo, Th',
  ],
  ['a week without days', {recurring: rule('FREQ=WEEKLY')}, 'Once a week'],
  ['only an ordinal day', {recurring: rule('FREQ=WEEKLY;BYDAY=2TU')}, 'Once a week'],
  ['a rule in lower case', {recurring: rule('freq=daily')}, 'Every day'],
  ['a rule with another line', {recurring: rule('RRULE:FREQ=MONTHLY\nX')}, 'Once a month'],
  ['another frequency', {recurring: rule('FREQ=HOURLY')}, 'Repeat'],
  [
    'the first valid rule',
    {recurring: rule(' '), series: [rule(''), rule('FREQ=DAILY')]},
    'Every day',
  ],
  ['only a series id', {seriesId: 's1'}, 'Repeat'],
])('repeat label: %s', (_situation, task, label) => {
  expect(getTaskRecurrenceLabel(task)).toBe(label)
})

test.each<[string, number, string | undefined]>([
  ['not yet', 0, undefined],
  ['just now', 30 * SECOND, '1m'],
  ['within the hour', HOUR - SECOND, '59m'],
  ['an hour', HOUR, '1h'],
  ['within the day', 24 * HOUR - SECOND, '23h'],
  ['a day', 24 * HOUR, '1d'],
])('overdue label with a time of day: %s', (_situation, late, label) => {
  const scheduledAt = new Date(now - late).toISOString()
  expect(getTaskOverdueCardLabel({scheduledAt, scheduledHasTime: true}, now)).toBe(label)
})

test.each<[string, Partial<Task>, string | undefined]>([
  ['due today', {scheduledAt: new Date(2026, 2, 30).toISOString()}, undefined],
  ['due yesterday evening', {deadline: new Date(2026, 2, 29, 23).toISOString()}, '1d'],
  // Daylight saving time started on the 29th.
  ['due two days ago', {scheduledAt: new Date(2026, 2, 28).toISOString()}, '2d'],
  ['a date without a zone', {scheduledAt: '2026-03-29'}, '1d'],
  [
    'an unreadable date, but a deadline',
    {scheduledAt: 'soon', deadline: new Date(now - HOUR).toISOString(), deadlineHasTime: true},
    '1h',
  ],
  ['no date', {}, undefined],
])('overdue label without a time of day: %s', (_situation, task, label) => {
  expect(getTaskOverdueCardLabel(task, now)).toBe(label)
})

const firingIn = (...times: number[]): Reminder[] =>
  times.map(ahead => ({kind: 'absolute', remindAt: new Date(now + ahead).toISOString()}))

test.each<[string, Reminder[] | null, string | undefined]>([
  ['none', null, undefined],
  ['all fired', firingIn(-MINUTE, 0), undefined],
  ['only a relative offset', [{kind: 'before', offsetMinutes: 15}], undefined],
  ['half a minute', firingIn(30 * SECOND), 'in 1 min'],
  ['the last minute of the hour', firingIn(59 * MINUTE + 10 * SECOND), 'in 1 h'],
  ['over an hour', firingIn(61 * MINUTE), 'in 2 h'],
  ['nearly a day', firingIn(23.5 * HOUR), 'in 1 day'],
  ['over a day', firingIn(25 * HOUR), 'in 2 days'],
  ['several', firingIn(-HOUR, HOUR, 2 * HOUR), '2'],
])('reminder label: %s', (_situation, reminders, label) => {
  expect(getTaskReminderCardLabel(reminders, now)).toBe(label)
})

test('day counts use the plural forms of each language', () => {
  i18n.setLanguage('ru')
  expect([1, 2, 5, 11, 21, 22, 111].map(taskMetaCopy.inDays)).toEqual([
    'через 1 день',
    'через 2 дня',
    'через 5 дней',
    'через 11 дней',
    'через 21 день',
    'через 22 дня',
    'через 111 дней',
  ])
  i18n.setLanguage('es')
  expect([1, 2].map(taskMetaCopy.inDays)).toEqual(['en 1 día', 'en 2 días'])
})

test('a subtask without a title is not counted', () => {
  const subtasks = [{id: 'a', title: 'Milk'}, null, {id: 'b'}] as Task[]
  expect(getTaskSubtaskCount({subtasks})).toBe(1)
  expect(getTaskSubtaskCount({subtasks: {} as Task[]})).toBe(0)
})
