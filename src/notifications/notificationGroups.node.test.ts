import {i18n} from '@/i18n/i18n'
import {formatNotificationTime} from './dateTexts'
import {filterNotifications, groupNotificationsByDay} from './notificationGroups'
import type {NotificationRecord} from './types'

const at = (time: string, type = 'reminder') =>
  ({id: `${type} ${time}`, type, timestamp: time}) as NotificationRecord

beforeEach(() => i18n.setLanguage('en'))

test.each([
  ['half a second ahead', '2025-03-10T12:00:00.500', 'now'],
  ['59 s ago', '2025-03-10T11:59:01', 'now'],
  ['a minute ago', '2025-03-10T11:59:00', '1 minute ago'],
  ['two seconds ahead', '2025-03-10T12:00:02', 'in 2 seconds'],
  ['not yet two hours ago', '2025-03-10T10:00:01', '1 hour ago'],
  ['just after midnight', '2025-03-10T00:05:00', '11 hours ago'],
  ['just before midnight', '2025-03-09T23:59:00', 'yesterday, 23:59'],
  ['two days ago', '2025-03-08T08:05:00', '8 Mar, 08:05'],
  ['tomorrow, by the service’s clock', '2025-03-11T08:05:00', '11 Mar, 08:05'],
  ['last year', '2024-12-31T08:05:00', '31 Dec 2024'],
  ['unknown', '', ''],
  ['nonsense', 'soon', ''],
])('the time of a notification: %s', (_case, timestamp, expected) => {
  expect(formatNotificationTime(timestamp, new Date('2025-03-10T12:00:00'))).toBe(expected)
})

test('a notification from half a minute ago is “now”, even if it came before midnight', () => {
  const now = new Date('2025-03-10T00:00:10')
  expect(formatNotificationTime('2025-03-09T23:59:30', now)).toBe('now')
})

test.each([
  ['ru', '5 минут назад', '3 мар., 08:00'],
  ['es', 'hace 5 minutos', '3 mar, 08:00'],
])('times are localized: %s', (language, distance, date) => {
  i18n.setLanguage(language as 'ru' | 'es')
  const now = new Date('2025-03-10T12:00:00')
  expect(formatNotificationTime('2025-03-10T11:55:00', now)).toBe(distance)
  expect(formatNotificationTime('2025-03-03T08:00:00', now)).toBe(date)
})

test('notifications are sorted newest first, those without a time last', () => {
  const groups = groupNotificationsByDay(
    [at('2025-03-10T08:00'), at('?'), at('2025-03-08T08:00'), at('2025-03-10T09:00')],
    new Date('2025-03-10T12:00'),
  )
  expect(groups.map(({key, items}) => [key, items.map(({timestamp}) => timestamp)])).toEqual([
    ['today', ['2025-03-10T09:00', '2025-03-10T08:00']],
    ['earlier', ['2025-03-08T08:00', '?']],
  ])
})

test('a notification of an unknown type is shown on the events tab', () => {
  const all = ['ai', 'system', 'overdue', 'weather'].map(type => at('', type))
  const typesIn = (tab: 'events' | 'system') => filterNotifications(all, tab).map(({type}) => type)
  expect(typesIn('system')).toEqual(['ai', 'system'])
  expect(typesIn('events')).toEqual(['overdue', 'weather'])
})
