/*
 * Checks that a task date without a time stays on the chosen day, whichever zone writes it and
 * whichever reads it. `withTimeZone` runs the encoding in one zone and the reading in another, and
 * the local days are compared. Zones outside the range that the fixed UTC hour covers are tested
 * separately, for local reading alone.
 */
import {withTimeZone} from '../../../testing/timeZone'
import {toLocalDateInput} from '@/i18n/dates'
import type {Task} from '../types'
import {encodeDateOnly, readTaskDate, readTaskMoment} from './taskDay'

// From UTC−10 to UTC+13:45.
const zones = [
  'Pacific/Honolulu',
  'America/Anchorage',
  'America/Los_Angeles',
  'America/Denver',
  'America/Chicago',
  'America/New_York',
  'America/Halifax',
  'America/St_Johns',
  'America/Sao_Paulo',
  'Atlantic/South_Georgia',
  'Atlantic/Azores',
  'UTC',
  'Europe/London',
  'Europe/Berlin',
  'Africa/Cairo',
  'Europe/Moscow',
  'Asia/Tehran',
  'Asia/Dubai',
  'Asia/Kabul',
  'Asia/Karachi',
  'Asia/Kolkata',
  'Asia/Kathmandu',
  'Asia/Dhaka',
  'Asia/Yangon',
  'Asia/Bangkok',
  'Asia/Shanghai',
  'Australia/Eucla',
  'Asia/Tokyo',
  'Australia/Darwin',
  'Australia/Sydney',
  'Australia/Lord_Howe',
  'Pacific/Noumea',
  'Pacific/Auckland',
  'Pacific/Chatham',
]
/**
 * Months count from 0. The days fall in both winter and summer time, and 29 March is when European
 * clocks change.
 */
const days = [
  [2026, 0, 1],
  [2026, 2, 29],
  [2026, 6, 15],
  [2026, 11, 26],
] as const

test.each(zones)('a date chosen in %s is the same day in every time zone', zone => {
  for (const [year, month, day] of days) {
    // At the edges, 10:00 UTC is 00:00 in Honolulu and 23:45 in Chatham during its summer time,
    // both still on the chosen day.
    const scheduledAt = withTimeZone(zone, () => encodeDateOnly(new Date(year, month, day)))
    const chosen = new Date(Date.UTC(year, month, day)).toISOString().slice(0, 10)
    for (const other of zones) {
      const read = withTimeZone(other, () => toLocalDateInput(readTaskMoment({scheduledAt})!))
      // The zone is in both arrays so that a failure names the reading zone.
      expect([other, read]).toEqual([other, chosen])
    }
  }
})

// 10:00 UTC is already the 27th in Kiritimati (UTC+14) and still the 25th in Pago Pago (UTC−11),
// so `encodeDateOnly` falls back to local noon.
test.each(['Pacific/Kiritimati', 'Pacific/Pago_Pago'])(
  'in %s, where the instant is on another day, the date is still right locally',
  zone => {
    const read = withTimeZone(zone, () =>
      toLocalDateInput(readTaskMoment({scheduledAt: encodeDateOnly(new Date(2026, 11, 26))})!),
    )
    expect(read).toBe('2026-12-26')
  },
)

describe('in Berlin', () => {
  // Midnight on 26 December in Berlin. The Tokyo occurrence, 15:00 UTC on the 25th, is midnight on
  // the 26th there but 16:00 on the 25th in Berlin, so its day must come from the series' zone.
  const midnight = '2026-12-25T23:00:00.000Z'
  const recurring = {rrule: 'FREQ=DAILY', dtstart: '2026-12-01T00:00:00', timezone: 'Asia/Tokyo'}
  test.each<[string, Partial<Task>, string | null]>([
    ['an old record', {scheduledAt: midnight}, midnight],
    ['a new one', {scheduledAt: '2026-12-26T10:00:00.000Z'}, midnight],
    ['a date alone', {scheduledAt: '2026-12-26'}, midnight],
    ['a deadline', {deadline: '2026-12-26T10:00:00.000Z'}, midnight],
    [
      'a task with a time',
      {scheduledAt: '2026-12-26T10:00:00.000Z', scheduledHasTime: true},
      '2026-12-26T10:00:00.000Z',
    ],
    [
      'an occurrence of a series in Tokyo',
      {scheduledAt: '2026-12-25T15:00:00.000Z', seriesId: 's', recurring},
      midnight,
    ],
    ['none', {}, null],
  ])('%s gets the same timestamp as other tasks of its day', (_which, task, moment) => {
    withTimeZone('Europe/Berlin', () => {
      const name = task.deadline ? 'deadline' : 'scheduledAt'
      expect(readTaskDate(task, name)?.toISOString() ?? null).toBe(moment)
      expect(readTaskMoment(task)?.toISOString() ?? null).toBe(moment)
    })
  })
})
