import {formatSlotTime, getDateOptions, getTimeZone, getDayRange} from './bookingTime'

test.each([
  ['Asia/Tokyo', '2026-12-18', '2026-12-17T15:00:00.000Z', '2026-12-18T15:00:00.000Z'],
  ['Asia/Kolkata', '2026-12-18', '2026-12-17T18:30:00.000Z', '2026-12-18T18:30:00.000Z'],
  // DST ends, then starts.
  ['America/New_York', '2026-11-01', '2026-11-01T04:00:00.000Z', '2026-11-02T05:00:00.000Z'],
  ['Europe/Berlin', '2026-03-29', '2026-03-28T23:00:00.000Z', '2026-03-29T22:00:00.000Z'],
  // DST skips midnight.
  ['America/Santiago', '2026-09-06', '2026-09-06T03:00:00.000Z', '2026-09-07T03:00:00.000Z'],
  ['UTC', '2026-12-18', '2026-12-18T00:00:00.000Z', '2026-12-19T00:00:00.000Z'],
])('in %s the day %s lasts from %s to %s', (zone, day, from, to) => {
  expect(getDayRange(day, zone)).toEqual({from, to})
})

test("the first day is today in the owner's time zone", () => {
  const now = new Date('2026-12-30T20:00:00.000Z')
  expect(getDateOptions('Asia/Tokyo', now)).toEqual([
    '2026-12-31',
    '2027-01-01',
    '2027-01-02',
    '2027-01-03',
    '2027-01-04',
    '2027-01-05',
    '2027-01-06',
  ])
  expect(getDateOptions('America/New_York', now)[0]).toBe('2026-12-30')
})

test.each([
  ['2026-12-18T15:05:00.000Z', 'Asia/Tokyo', '00:05'],
  ['2026-12-18T15:05:00.000Z', 'America/New_York', '10:05'],
  ['soon', 'Asia/Tokyo', 'soon'],
])('%s in %s is formatted as %s', (instant, zone, text) => {
  expect(formatSlotTime(instant, zone)).toBe(text)
})

test.each([undefined, '', 'Mars/Olympus'])('time zone %j is unknown', zone => {
  const instant = '2026-12-18T15:05:00.000Z'
  expect(getTimeZone(zone)).toBe('UTC')
  expect(formatSlotTime(instant, zone)).toBe(new Date(instant).toTimeString().slice(0, 5))
})
