/*
 * Pins down how loosely typed recurrence data is read: first single values such as end days, RRULE
 * text and instants, then whole records. The record tests rest on one rule: a valid simple
 * recurrence wins over the series fields, so such a record yields no recurring rule and no
 * occurrence key. The shared constants are spread into new objects and not changed, so the tests
 * don't depend on their order.
 */
import {
  getEventRecurringValue,
  getSimpleTaskRecurrenceFromRecurring,
  getTaskIdentity,
  getTaskRecurringValue,
  getTaskSeriesId,
  isEventSeriesOccurrence,
  isLocalDateInput,
  isTaskSeriesOccurrence,
  normalizeEventRecurrenceMetadata,
  normalizeOccurrenceAt,
  normalizeSeriesRrule,
  normalizeSimpleRecurrence,
  normalizeTaskRecurrenceMetadata,
  serializeSimpleRecurrence,
  simpleRecurrenceUntilToDate,
} from './rules'

const berlin = {frequency: 'daily', timezone: 'Europe/Berlin'} as const
const rule = {rrule: 'FREQ=DAILY', dtstart: '2026-03-10', timezone: 'UTC'}
const at = '2026-03-10T07:00:00.000Z'

test.each([
  ['2024-02-29', true],
  ['2026-02-29', false],
  ['2024-13-01', false],
  ['2024-1-01', false],
  [20240101, false],
])('%p as a local date: %p', (value, isDate) => {
  expect(isLocalDateInput(value)).toBe(isDate)
})

// A timestamp becomes its day in the recurrence's zone: 22:30 UTC on 31 March 2024 is 00:30 on 1
// April in Berlin, where summer time had begun that morning. In an unknown zone this conversion
// fails and the whole recurrence becomes null, while a plain date is kept without looking up the
// zone. An empty end is rejected as well, whereas null means that there is no end.
test.each([
  ['a legacy weekly frequency', {...berlin, frequency: 'weekly'}, {...berlin, frequency: 'weekly'}],
  ['unknown fields', {...berlin, id: 1}, berlin],
  ['no end day', {...berlin, until: null}, berlin],
  ['an empty end day', {...berlin, until: ''}, null],
  [
    'an end on the next day in its time zone',
    {...berlin, until: '2024-03-31T22:30:00.000Z'},
    {...berlin, until: '2024-04-01'},
  ],
  [
    'a timestamp in an unknown zone',
    {...berlin, timezone: 'Mars/Base', until: '2024-03-31T22:30:00Z'},
    null,
  ],
  [
    'a date in an unknown zone',
    {...berlin, timezone: 'Mars/Base', until: '2024-03-31'},
    {...berlin, timezone: 'Mars/Base', until: '2024-03-31'},
  ],
  ['a blank zone', {...berlin, timezone: ' '}, null],
  ['capitals', {...berlin, frequency: 'DAILY'}, null],
  ['a list', [berlin], null],
])('a simple recurrence with %s', (_situation, value, expected) => {
  expect(normalizeSimpleRecurrence(value)).toEqual(expected)
})

test('only supported frequencies are sent, and null clears the recurrence', () => {
  // A weekly recurrence still parses but must come out as undefined: null would clear the stored
  // recurrence instead of leaving it alone.
  const values = [null, undefined, {...berlin, frequency: 'weekly'}, berlin]
  expect(values.map(serializeSimpleRecurrence)).toEqual([null, undefined, undefined, berlin])
})

test('an empty end is null', () => {
  expect(simpleRecurrenceUntilToDate('', 'UTC')).toBeNull()
  expect(simpleRecurrenceUntilToDate('2026-03-10', 'UTC')).toEqual(new Date(2026, 2, 10))
})

// The last text has neither an RRULE line nor another line to fall back on, so the result is
// empty.
test.each([
  [
    'DTSTART;TZID=Europe/Berlin:20240501T090000\r\nRRULE:FREQ=WEEKLY;BYDAY=MO',
    'FREQ=WEEKLY;BYDAY=MO',
  ],
  ['rrule:FREQ=DAILY;TZID=UTC;COUNT=2', 'FREQ=DAILY;COUNT=2'],
  ['DTSTART:20240501T090000', ''],
])('the RRULE parts of %p', (text, expected) => {
  expect(normalizeSeriesRrule(text)).toBe(expected)
})

// Just FREQ and the time zone are carried over, so `INTERVAL=2` still counts as daily. The
// undefined for the weekly rule comes from `?.` on a null result.
test.each([
  ['RRULE:FREQ=MONTHLY;BYMONTHDAY=15', 'monthly'],
  ['FREQ=DAILY;INTERVAL=2', 'daily'],
  ['FREQ=WEEKLY', undefined],
])('%s as a simple recurrence: %s', (rrule, frequency) => {
  expect(getSimpleTaskRecurrenceFromRecurring({...rule, rrule})?.frequency).toBe(frequency)
})

// Different notations of one instant must give one string, because it becomes part of the
// occurrence key. 30 February has to be null and not roll over into March, and 1e300 lies beyond
// the range of `Date`.
test.each([
  ['2024-05-01T09:00:00+02:00', '2024-05-01T07:00:00.000Z'],
  ['2024-05-01T07:00Z', '2024-05-01T07:00:00.000Z'],
  ['2024-05-01', '2024-05-01T00:00:00.000Z'],
  [new Date(1000), '1970-01-01T00:00:01.000Z'],
  ['2024-02-30T07:00:00.000Z', null],
  [1e300, null],
  [0, null],
  ['soon', null],
])('the instant of %p is %p', (value, expected) => {
  expect(normalizeOccurrenceAt(value)).toBe(expected)
})

test('occurrences are recognized by series ID and time', () => {
  const task = {id: 't', title: 'Milk'}
  const series = {...rule, id: 's1'}
  // A blank `seriesId` isn't null, so `??` keeps it and the ID in `series` isn't tried. A list in
  // `series` yields no ID, though it can still supply the rule.
  expect(getTaskSeriesId({seriesId: ' ', series})).toBeNull()
  expect(getTaskSeriesId({seriesId: null, series})).toBe('s1')
  expect(getTaskSeriesId({series: [series]})).toBeNull()
  expect(getTaskRecurringValue({series: [{...rule, rrule: ''}, series]})).toBe(series)
  expect(getEventRecurringValue({recurring: rule, simpleRecurrence: berlin})).toBeNull()
  // An event's date replaces a missing `occurrenceAt`; a task's doesn't.
  expect(isEventSeriesOccurrence({seriesId: 's1', date: at})).toBe(true)
  expect(isTaskSeriesOccurrence({seriesId: 's1', scheduledAt: at})).toBe(false)
  // 08:00 at +01:00 is 07:00 UTC, the same instant as `at`.
  expect(
    getTaskIdentity({...task, seriesId: 's1', occurrenceAt: '2026-03-10T08:00:00+01:00'}),
  ).toBe(`series:s1:${at}`)
  expect(
    getTaskIdentity({...task, seriesId: 's1', occurrenceAt: at, simpleRecurrence: berlin}),
  ).toBe('task:t')
})

test('a simple recurrence clears the series fields', () => {
  const both = {
    simpleRecurrence: {...berlin, id: 1},
    recurring: rule,
    seriesId: 's1',
    isVirtual: true,
  }
  const simple = normalizeTaskRecurrenceMetadata({title: 'Milk', ...both})
  expect(simple).toEqual({
    title: 'Milk',
    simpleRecurrence: berlin,
    recurring: null,
    series: null,
    seriesId: null,
    occurrenceAt: null,
    isVirtual: false,
  })
  // Without a simple recurrence the series fields stay, and `recurring` is filled from `series`.
  const occurrence = normalizeEventRecurrenceMetadata({seriesId: 's1', series: rule})
  expect(occurrence).toEqual({
    seriesId: 's1',
    series: rule,
    simpleRecurrence: null,
    recurring: rule,
  })
  // A normalized record stays the same object, which avoids a render.
  expect(normalizeTaskRecurrenceMetadata(simple)).toBe(simple)
  expect(normalizeEventRecurrenceMetadata(occurrence)).toBe(occurrence)
})
