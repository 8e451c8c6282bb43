import {buildCalendarItems} from '@/data/calendar/items'
import {
  getDayTimeline,
  getDraftTimes,
  getMaxColumns,
  getTappedSlot,
  layOutTimelineCards,
  getTimelineSelection,
} from './dayTimeline'

const day = new Date(2026, 5, 10)
const at = (hours: number, minutes = 0) => new Date(2026, 5, 10, hours, minutes)
const tomorrow = new Date(2026, 5, 11, 12)

const itemsAt = (hours: readonly string[]) => {
  const events = hours.map((range, at) => {
    const [start, end] = range.split('-')
    return {id: `${at}`, title: `${at}`, date: '2026-06-10', start, end}
  })
  return buildCalendarItems({events, tasks: [], workspaces: []})
}

test.each([
  ['another day', tomorrow, 20, null],
  ['before the first hour', at(7, 59), 20, null],
  ['in the morning', at(10), 20, 160],
  ['late', at(21, 10), 23, (13 + 10 / 60) * 80],
  ['just before midnight', at(23, 50), 24, (15 + 50 / 60) * 80],
])('last hour and current time on an empty day: %s', (_when, now, endHour, nowTop) => {
  expect(getDayTimeline([], day, now)).toMatchObject({endHour, nowTop})
})

test('all-day events and events that end before the first hour are above the grid', () => {
  const items = buildCalendarItems({
    events: [
      {id: 'fair', title: 'Fair', date: '2026-06-10', allDay: true},
      {id: 'flight', title: 'Flight', date: '2026-06-10', start: '06:30', end: '07:45'},
      {id: 'late', title: 'Late', date: '2026-06-10', start: '20:00', end: '21:30'},
    ],
    tasks: [],
    workspaces: [],
  })
  const {above, timed, endHour} = getDayTimeline(items, day, tomorrow)
  expect([above, timed].map(list => list.map(({title}) => title))).toEqual([
    ['Fair', 'Flight'],
    ['Late'],
  ])
  expect(endHour).toBe(23)
})

/** Expected positions: column/columns, or the indents in percent if the cards overlap. */
test.each([
  ['one after the other', ['09:00-10:00', '10:00-11:00'], ['1/1', '1/1']],
  ['the second starts before the first ends', ['09:00-11:00', '10:00-11:00'], ['1/1', '1/1']],
  ['two at the same time', ['09:00-10:00', '09:00-12:00'], ['1/2', '2/2']],
  ['each overlaps the next', ['09:00-10:00', '09:15-10:00', '09:30-10:00'], ['1/2', '2/2', '1/2']],
  [
    'too many for the width',
    ['09:00-10:00', '09:00-10:00', '09:00-10:00', '09:00-10:00'],
    ['+0', '+20', '+40', '+60'],
  ],
])('no card covers another card’s title: %s', (_situation, hours, places) => {
  const cards = layOutTimelineCards(itemsAt(hours), 20)
  const isIndented = cards.some(({indent}) => indent > 0)
  expect(
    cards.map(({column, columns, indent}) =>
      isIndented ? `+${indent}` : `${column + 1}/${columns}`,
    ),
  ).toEqual(places)
})

test('a wide window shows more events side by side', () => {
  const items = itemsAt(['09:00-10:00', '09:00-10:00', '09:00-10:00', '09:00-10:00'])
  const count = (width: number) => layOutTimelineCards(items, 20, getMaxColumns(width))[0]!.columns
  expect([300, 660].map(count)).toEqual([1, 4])
})

test('the card of a short event ends where the next one starts', () => {
  const cards = layOutTimelineCards(itemsAt(['09:00-09:10', '09:30-09:40', '11:00-11:10']), 20)
  expect(cards.map(({height}) => height)).toEqual([40, 58, 58])
})

test('for a longer event, the part that the next card leaves visible is returned', () => {
  const cards = layOutTimelineCards(itemsAt(['09:30-10:30', '10:00-10:30', '10:00-10:30']), 20)
  expect(cards.map(({height, shown}) => [height, shown])).toEqual([
    [80, 40],
    [58, 58],
    [58, 58],
  ])
})

test.each([
  [39, 20, '08:00'],
  [95, 20, '09:00'],
  [-5, 20, '08:00'],
  // A tap below the last line selects the last half hour.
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
  // The editor doesn't support 24:00.
  [1270, 1400, 24, ['23:45', '23:59']],
])('a drag from %i to %i on a day until %i', (from, to, endHour, [start, end]) => {
  expect(getDraftTimes(getTimelineSelection(from, to, endHour))).toEqual({start, end})
})
