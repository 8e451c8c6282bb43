import {normalizeTaskDraft} from './drafts'

test.each([
  ['a day alone', {scheduledAt: '2026-03-12', scheduledHasTime: true}, '2026-03-12T00:00:00.000'],
  ['its midnight', {scheduledAt: '2026-03-12T00:00:00'}, '2026-03-12T00:00:00'],
])('%s has no time', (_form, fields, scheduledAt) => {
  expect(normalizeTaskDraft(fields)).toEqual({scheduledAt, scheduledHasTime: false})
})

test.each([
  ['without the flag', {scheduledAt: '2026-03-12T09:30'}],
  [
    'only in the repeat',
    {scheduledAt: '2026-03-12', recurring: {rrule: 'FREQ=DAILY', dtstart: '2026-03-12T09:30'}},
  ],
])('an hour that comes %s is kept', (_where, fields) => {
  const time = {scheduledAt: '2026-03-12T09:30', scheduledHasTime: true}
  expect(normalizeTaskDraft(fields)).toEqual({...fields, ...time})
})

test('a midnight that was said, another time, and what is not named', () => {
  const fields = {deadline: '2026-03-12T00:00', deadlineHasTime: true, title: 'Toast'}
  expect(normalizeTaskDraft(fields)).toEqual(fields)
  const noon = {deadline: '2026-03-12T12:00', deadlineHasTime: true}
  expect(normalizeTaskDraft(noon)).toEqual(noon)
})
