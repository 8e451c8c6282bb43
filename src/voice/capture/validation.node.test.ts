import type {AiAgent, Workspace} from '@/data/types'
import {
  SMART_CAPTURE_RETRY_QUESTION,
  validateSmartCaptureToolCall,
  withKnownSmartCaptureTaskAssignment,
} from './validation'

const task = (fields: object) => ['createTask', {title: 'Buy milk', ...fields}] as const
const event = (fields: object) =>
  ['createEvent', {title: 'Lunch', date: '2026-03-12', type: 'event', ...fields}] as const
const repeat = {rrule: 'FREQ=DAILY', dtstart: '2026-03-12', timezone: 'Europe/Berlin'}
const reminder = {kind: 'absolute', remindAt: 'tomorrow'}

test.each([
  ['a date set to null', ...task({scheduledAt: null, recurring: null})],
  ['a time without seconds', ...task({scheduledAt: '2026-03-12T09:00'})],
  ['a time with milliseconds', ...task({deadline: '2026-03-12T09:00:00.000'})],
  ['a reminder with a relative date', ...task({reminders: [{...reminder, offsetMinutes: null}]})],
  [
    'an agent without a recurrence',
    ...task({assigneeAgentId: 'a', assigneeId: ' ', recurring: null}),
  ],
  ['a recurrence', ...task({recurring: {...repeat, exDates: ['2026-03-13']}})],
  ['an edit of one field', 'editNote', {draftId: ' n ', title: ''}],
  ['an all-day event', ...event({allDay: true})],
  ['an event without a time', ...event({start: '--:--', end: '--:--'})],
  ["a date that doesn't exist", ...event({date: '2026-13-40', start: '23:59'})],
])('%s is accepted unchanged', (_call, toolName, args) => {
  expect(validateSmartCaptureToolCall(toolName, args)).toEqual({ok: true, toolName, args})
})

test.each([
  ['an unknown tool', 'createProject', {title: 'Boat'}],
  ['an array of arguments', 'createTask', [{title: 'Boat'}]],
  ['an argument of another tool', ...task({start: '09:00'})],
  ['the name of an Object.prototype property', ...task({constructor: 'x'})],
  ["a title that isn't a string", ...task({title: null})],
  ['a blank title', ...task({title: '  '})],
  ['a time with a time zone', ...task({scheduledAt: '2026-03-12T09:00:00Z'})],
  ['a time with one fractional digit', ...task({scheduledAt: '2026-03-12T09:00:00.0'})],
  ['a has-time flag set to null', ...task({scheduledHasTime: null})],
  ['a duration set to null', ...task({durationMinutes: null})],
  ['an unknown priority', ...task({priority: 'huge'})],
  ['a negative reminder offset', ...task({reminders: [{...reminder, offsetMinutes: -5}]})],
  ['reminders set to null', ...task({reminders: null})],
  ['a person and an agent', ...task({assigneeId: 'p', assigneeAgentId: 'a'})],
  ['an agent with a recurrence', ...task({assigneeAgentId: 'a', recurring: repeat})],
  [
    'an excluded date with a time',
    ...task({recurring: {...repeat, exDates: ['2026-03-13T09:00']}}),
  ],
  ['an edit without changes', 'editTask', {draftId: 't'}],
  ['an edit without a draft ID', 'editEvent', {title: 'Dinner'}],
  ['neither a start nor all-day', ...event({})],
  ['a date without leading zeros', ...event({date: '2026-3-12', start: '09:00'})],
  ["a time that doesn't exist", ...event({start: '24:00'})],
  ['an event of type "task"', ...event({type: 'task', start: '09:00'})],
  ['blank text to append', 'appendToNote', {draftId: 'n', text: ' '}],
  ['a blank question', 'needsClarification', {question: ' '}],
])('%s is rejected', (_call, toolName, args) => {
  const refusal = {ok: false, question: SMART_CAPTURE_RETRY_QUESTION}
  expect(validateSmartCaptureToolCall(toolName, args)).toEqual(refusal)
})

test.each([
  ['needsClarification', {question: ' Which one? '}, {question: 'Which one?'}],
  ['deleteNote', {draftId: ' n '}, {draftId: 'n'}],
  ['appendToNote', {draftId: ' n ', text: ' and eggs '}, {draftId: 'n', text: ' and eggs '}],
])('arguments of %s are trimmed', (toolName, args, accepted) => {
  expect(validateSmartCaptureToolCall(toolName, args)).toEqual({ok: true, toolName, args: accepted})
})

test('a task can be assigned only to a known agent or a member of its project', () => {
  const anna = {id: 'anna', name: 'Anna'}
  const workspaces = [
    {id: 'boat', name: 'Boat', members: [{userId: 'anna', user: anna}]},
    {id: 'home', name: 'Home', members: null},
  ] as Workspace[]
  const scout = {id: 'scout', name: 'Scout'} as AiAgent
  const settle = (fields: object) =>
    withKnownSmartCaptureTaskAssignment({title: 'Sand', ...fields}, workspaces, [scout])

  expect(settle({assigneeAgentId: 'scout', assigneeId: 'anna'})).toEqual({
    title: 'Sand',
    assigneeAgentId: 'scout',
    assigneeAgent: scout,
    assigneeId: null,
    assignee: null,
  })
  expect(settle({workspaceId: 'boat', assigneeId: 'anna'})).toEqual({
    title: 'Sand',
    workspaceId: 'boat',
    assigneeId: 'anna',
    assignee: anna,
    assigneeAgentId: null,
    assigneeAgent: null,
  })
  const kept = {assigneeId: 'anna', assignee: anna}
  expect(settle({assigneeAgentId: 'ghost', ...kept})).toEqual({title: 'Sand', ...kept})
  expect(settle({workspaceId: 'home', assigneeId: 'anna'})).toEqual({
    title: 'Sand',
    workspaceId: 'home',
  })
  expect(settle({assigneeId: 'anna'})).toEqual({title: 'Sand'})
})
