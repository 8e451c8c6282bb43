import {buildCalendarItems} from './items'
import {getDayTimeline, getDraftTimes, getTappedSlot, selectTimeline} from './timeline'

const day = new Date(2026, 5, 10)
const at = (hours: number, minutes = 0) => new Date(2026, 5, 10, hours, minutes)
const tomorrow = new Date(2026, 5, 11, 12)

test.each([
  ['another day', tomorrow, 20, null],
  ['before the first hour', at(7, 59), 20, null],
  ['in the morning', at(10), 20, 160],
  ['late', at(21, 10), 23, (13 + 10 / 60) * 80],
  ['just before midnight', at(23, 50), 24, (15 + 50 / 60) * 80],
])('the hours of an empty day, %s', (_when, now, endHour, nowTop) => {
  expect(getDayTimeline([], day, now)).toMatchObject({endHour, nowTop})
})

test('whole days stand apart from what has its hours', () => {
  const items = buildCalendarItems({
    events: [
      {id: 'fair', title: 'Fair', date: '2026-06-10', allDay: true},
      {id: 'late', title: 'Late', date: '2026-06-10', start: '20:00', end: '21:30'},
    ],
    tasks: [],
    workspaces: [],
  })
  const {untimed, timed, endHour} = getDayTimeline(items, day, tomorrow)
  expect([untimed, timed].map(list => list.map(({title}) => title))).toEqual([['Fair'], ['Late']])
  expect(endHour).toBe(23)
})

test.each([
  [39, 20, '08:00'],
  [95, 20, '09:00'],
  [-5, 20, '08:00'],
  // Below the last line it is still the last half hour.
  [970, 20, '19:30'],
  [1290, 24, '23:30'],
])('a tap at %i on a day until %i means %s', (y, endHour, time) => {
  const slot = getTappedSlot(y, day, endHour)
  expect(slot.getDate()).toBe(10)
  expect(slot.toTimeString().slice(0, 5)).toBe(time)
})

test.each([
  [130, 130, 20, ['09:30', '09:45']],
  [130, 250, 20, ['09:30', '11:15']],
  [130, 30, 20, ['08:15', '09:45']],
  [955, 990, 20, ['19:45', '20:00']],
  // The editor knows no 24:00.
  [1270, 1400, 24, ['23:45', '23:59']],
])('a drag from %i to %i on a day until %i', (from, to, endHour, [start, end]) => {
  expect(getDraftTimes(selectTimeline(from, to, endHour))).toEqual({start, end})
})
