import {normalizeTaskDraft} from './drafts'

test.each([
  [
    'a date without a time',
    {scheduledAt: '2026-03-12', scheduledHasTime: true},
    '2026-03-12T00:00:00.000',
  ],
  ['midnight without a time flag', {scheduledAt: '2026-03-12T00:00:00'}, '2026-03-12T00:00:00'],
])('%s has no time', (_form, fields, scheduledAt) => {
  expect(normalizeTaskDraft(fields)).toEqual({scheduledAt, scheduledHasTime: false})
})

test.each([
  ['without the flag', {scheduledAt: '2026-03-12T09:30'}],
  [
    'only in the recurrence rule',
    {scheduledAt: '2026-03-12', recurring: {rrule: 'FREQ=DAILY', dtstart: '2026-03-12T09:30'}},
  ],
])('a time given %s is kept', (_where, fields) => {
  const time = {scheduledAt: '2026-03-12T09:30', scheduledHasTime: true}
  expect(normalizeTaskDraft(fields)).toEqual({...fields, ...time})
})

test('an explicit midnight and other times are kept, and missing fields stay missing', () => {
  const fields = {deadline: '2026-03-12T00:00', deadlineHasTime: true, title: 'Toast'}
  expect(normalizeTaskDraft(fields)).toEqual(fields)
  const noon = {deadline: '2026-03-12T12:00', deadlineHasTime: true}
  expect(normalizeTaskDraft(noon)).toEqual(noon)
})
