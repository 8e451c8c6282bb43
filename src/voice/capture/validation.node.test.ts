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
  ['a cleared date', ...task({scheduledAt: null, recurring: null})],
  ['a time without seconds', ...task({scheduledAt: '2026-03-12T09:00'})],
  ['a time with milliseconds', ...task({deadline: '2026-03-12T09:00:00.000'})],
  ['a reminder in words', ...task({reminders: [{...reminder, offsetMinutes: null}]})],
  ['an agent without a repeat', ...task({assigneeAgentId: 'a', assigneeId: ' ', recurring: null})],
  ['a repeat', ...task({recurring: {...repeat, exDates: ['2026-03-13']}})],
  ['an edit of one field', 'editNote', {draftId: ' n ', title: ''}],
  ['an event all day', ...event({allDay: true})],
  ['an event without a time', ...event({start: '--:--', end: '--:--'})],
  ['a month that no year has', ...event({date: '2026-13-40', start: '23:59'})],
])('%s passes as it came', (_call, toolName, args) => {
  expect(validateSmartCaptureToolCall(toolName, args)).toEqual({ok: true, toolName, args})
})

test.each([
  ['an unknown tool', 'createProject', {title: 'Boat'}],
  ['a list of arguments', 'createTask', [{title: 'Boat'}]],
  ['an argument of another tool', ...task({start: '09:00'})],
  ['a name inherited from every object', ...task({constructor: 'x'})],
  ['a title that is no text', ...task({title: null})],
  ['a blank title', ...task({title: '  '})],
  ['a time with a zone', ...task({scheduledAt: '2026-03-12T09:00:00Z'})],
  ['a fraction of one digit', ...task({scheduledAt: '2026-03-12T09:00:00.0'})],
  ['a flag that is cleared', ...task({scheduledHasTime: null})],
  ['no duration', ...task({durationMinutes: null})],
  ['an unknown priority', ...task({priority: 'huge'})],
  ['a reminder before its time', ...task({reminders: [{...reminder, offsetMinutes: -5}]})],
  ['reminders that are cleared', ...task({reminders: null})],
  ['a person and an agent', ...task({assigneeId: 'p', assigneeAgentId: 'a'})],
  ['an agent with a repeat', ...task({assigneeAgentId: 'a', recurring: repeat})],
  ['a left-out moment', ...task({recurring: {...repeat, exDates: ['2026-03-13T09:00']}})],
  ['an edit of nothing', 'editTask', {draftId: 't'}],
  ['an edit without a draft', 'editEvent', {title: 'Dinner'}],
  ['neither a start nor all day', ...event({})],
  ['a short date', ...event({date: '2026-3-12', start: '09:00'})],
  ['an hour that no day has', ...event({start: '24:00'})],
  ['an event that is a task', ...event({type: 'task', start: '09:00'})],
  ['a blank addition', 'appendToNote', {draftId: 'n', text: ' '}],
  ['a question without words', 'needsClarification', {question: ' '}],
])('%s is refused', (_call, toolName, args) => {
  const refusal = {ok: false, question: SMART_CAPTURE_RETRY_QUESTION}
  expect(validateSmartCaptureToolCall(toolName, args)).toEqual(refusal)
})

test.each([
  ['needsClarification', {question: ' Which one? '}, {question: 'Which one?'}],
  ['deleteNote', {draftId: ' n '}, {draftId: 'n'}],
  ['appendToNote', {draftId: ' n ', text: ' and eggs '}, {draftId: 'n', text: ' and eggs '}],
])('%s is tidied', (toolName, args, accepted) => {
  expect(validateSmartCaptureToolCall(toolName, args)).toEqual({ok: true, toolName, args: accepted})
})

test('a task is given to a known agent or to a member of its project, and to nobody else', () => {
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
