import {
  getEventCalendarStartAt,
  getRangeLabel,
  getTimelineEndHourForItems,
  getTimelineItemPosition,
} from './dates'

const at = (time: string) => new Date(`2026-05-03T${time}`)

test.each([
  ['a start on the day', {start: '9:30', date: '2026-05-03'}, '09:30'],
  ['only a date with a time', {start: '--:--', date: '2026-05-03T14:30:00'}, '14:30'],
  ['a date instead of a time', {start: '2026-05-03', date: '2026-05-03'}, undefined],
  ['only a day', {start: '--:--', date: '2026-05-03'}, undefined],
  ['all day', {start: '9:30', allDay: true}, undefined],
])('an event with %s', (_situation, event, expected) => {
  expect(getEventCalendarStartAt(event, at('14:30'))?.toTimeString().slice(0, 5)).toBe(expected)
})

test.each([
  [[], 20],
  [['18:00', '19:00'], 20],
  [['19:00', '20:01'], 22],
  [['22:00', '22:59'], 24],
])('a timeline of %s ends at %i', ([start, end], expected) => {
  const items = start && end ? [{startAt: at(start), endAt: at(end)}] : []
  expect(getTimelineEndHourForItems(items)).toBe(expected)
})

test.each([
  ['07:45', '07:50', 19, {top: 0, height: 20}],
  ['07:00', '08:00', 19, null],
  ['18:30', '21:00', 20, {top: 840, height: 120}],
  ['22:00', '24:00', 24, {top: 1120, height: 160}],
  ['22:00', '25:00', 24, {top: 1120, height: 160}],
])('from %s to %s on a timeline until %i', (start, end, endHour, expected) => {
  const moment = (time: string) =>
    new Date(2026, 4, 3, Number(time.slice(0, 2)), Number(time.slice(3)))
  const item = {startAt: moment(start), endAt: moment(end)}
  expect(getTimelineItemPosition(item, 80, endHour)).toEqual(expected)
})

test('the label of a week contains both months only if it spans two', () => {
  const week = (selectedDate: Date) => getRangeLabel({mode: 'week', selectedDate})
  expect(week(new Date(2026, 4, 3))).toBe('Apr 27 - May 3, 2026')
  expect(week(new Date(2026, 4, 5))).toBe('May 4-10, 2026')
})
