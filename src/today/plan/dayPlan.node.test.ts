import {ApiError, UserFacingError} from '@/auth/api/errors'
import type {Task} from '@/data/types'
import {i18n} from '@/i18n/i18n'
import {
  getAppliedPlan,
  getAppliedPlanId,
  getAppliedPlanSummary,
  getDayPlanErrorMessage,
  getPlanDurationText,
  getPlanStats,
  isPlanDraftOutdated,
  normalizeDayPlansResponse,
} from './dayPlan'

beforeAll(() => i18n.setLanguage('en'))

const milk = {id: '42', title: 'Buy milk'} as Task
const untitled = {id: 'blank', title: ''} as Task
const tasks = [milk, untitled]

const entriesOf = (...primaryTasks: unknown[]) =>
  normalizeDayPlansResponse({primaryTasks}, tasks).plans[0]!.primaryTasks

const plan = {headline: 'Calm day', primaryTasks: ['42']}

test.each([
  ['plans in a list', {plans: [plan, null, {}]}, 2],
  ['a single plan', {plan}, 1],
  ['a list under `plan`', {plan: [plan, plan]}, 2],
  ['plan fields at the top level', plan, 1],
  ['a plan inside `result`', {ok: true, result: {plan}}, 1],
  ['a plan inside `data.payload`', {data: {payload: plan}}, 1],
  ['an empty list', {plans: []}, 0],
  ['no plan', {ok: true}, 0],
  ['a string', 'A calm day', 0],
])('%s', (_situation, reply, count) => {
  expect(normalizeDayPlansResponse(reply, tasks).plans).toHaveLength(count)
})

test('the draft’s date and hash are read from the same object as its plans', () => {
  const reply = {data: {plans: [plan], date: '2026-03-01'}, sourceHash: 'elsewhere'}
  const draft = normalizeDayPlansResponse(reply, tasks)
  expect(draft).toMatchObject({date: '2026-03-01', timezone: 'Europe/Berlin'})
  expect(draft.sourceHash).toBeUndefined()
})

test.each([
  ['a task ID', '42', {id: '42', title: 'Buy milk', task: milk}],
  ['the ID of a task without a title', 'blank', {id: 'blank', title: 'Task', task: untitled}],
  ['an unknown ID', 'gone', {id: 'gone', title: 'Task'}],
  [
    'a task with an outdated title',
    {taskId: 42, title: 'Milk', reason: 'Shop closes at 8'},
    {id: '42', title: 'Buy milk', reason: 'Shop closes at 8', task: milk},
  ],
  ['a task whose title was removed', {id: 'blank', title: 'Old'}, {id: 'blank', title: ''}],
  [
    'a task missing on this device',
    {task: {id: 7, title: 'Taxes'}},
    {id: '7', title: 'Taxes', task: {id: 7, title: 'Taxes'}},
  ],
  ['only a title', {title: 'Rest'}, {id: 'Rest', title: 'Rest'}],
])('an entry can be %s', (_situation, entry, expected) => {
  expect(entriesOf(7, null, entry, true)).toEqual([expect.objectContaining(expected)])
})

test('invalid metrics and reasons are replaced by defaults', () => {
  const [variant] = normalizeDayPlansResponse({
    primaryTasks: ['a', 'b'],
    secondaryTasks: ['c'],
    unclearTasks: 'none',
    metrics: {tasksCount: '9', estimatedMinutes: 135, overloadLabel: 'tight'},
    reasons: ['Two meetings', {text: 'A deadline'}, {text: 5}, ''],
  }).plans
  expect(variant).toMatchObject({
    strategy: 'realistic',
    headline: 'Plan for today',
    metrics: {tasksCount: 3, includedMeetingsCount: 0},
    reasons: {visible: [{text: 'Two meetings'}, {text: 'A deadline'}], extra: []},
    unclearTasks: [],
  })
  expect(getPlanStats(variant!)).toBe('3 tasks • ~2h 15m • 0 meetings included • tight')
})

test.each([
  [45, '~45m'],
  [60, '~1h'],
  [135, '~2h 15m'],
  [0, ''],
  [Number.NaN, ''],
  [undefined, ''],
])('%s minutes are formatted as "%s"', (minutes, text) => {
  expect(getPlanDurationText(minutes)).toBe(text)
})

const noon = new Date(2026, 2, 10, 12)
test.each([
  ['for today', {date: '2026-03-10'}, false],
  ['for yesterday', {date: '2026-03-09'}, true],
  ['without a date, created today', {date: '', createdAt: noon.toISOString()}, false],
  ['without a date, created yesterday', {date: '', createdAt: '2026-03-09T12:00:00Z'}, true],
  ['without any valid date', {date: '', createdAt: '?'}, false],
])('a draft %s', (_situation, fields, isOutdated) => {
  const draft = {...normalizeDayPlansResponse({plans: []}), ...fields}
  expect(isPlanDraftOutdated(draft, noon)).toBe(isOutdated)
})

test('an applied plan is found inside `plan`', () => {
  const groups = {primaryTasks: ['42'], secondaryTasks: [{id: 'x', title: 'Call'}]}
  const reply = {plan: {id: 'p1', headline: 'Go', estimatedMinutes: 30, tasks: groups}}
  expect(getAppliedPlan(reply, tasks)).toMatchObject({
    headline: 'Go',
    estimatedMinutes: 30,
    primaryTasks: [{title: 'Buy milk'}],
    secondaryTasks: [{title: 'Call'}],
    unclearTasks: [],
  })
  expect(getAppliedPlanSummary(reply)).toEqual({status: 'applied', taskCount: 2})
  expect(getAppliedPlanId(reply)).toBe('p1')
  expect(getAppliedPlanId({...reply, id: 'p2'})).toBe('p2')
})

test.each([null, {}, {plan: null}, 'plan'])('%j contains no applied plan', value => {
  expect(getAppliedPlan(value, tasks)).toBeNull()
})

const abort = Object.assign(new Error('signal is aborted'), {name: 'AbortError'})
const refused = (status: number, payload: unknown) => new ApiError(status, 'HTTP', payload)
test.each([
  ['timeout', abort, 'The AI is taking too long. Try building the plan again.'],
  [
    'nothing to plan',
    refused(400, {code: 'NO_INPUT'}),
    'Add at least one open task or event and try again.',
  ],
  [
    'AI unavailable',
    refused(503, {code: 'AI_GENERATION_FAILED', message: 'model overloaded'}),
    'The AI service is temporarily unavailable. Try again in a minute.',
  ],
  [
    'no connection',
    new TypeError('Failed to fetch'),
    'No connection to the server. Check the internet and try again.',
  ],
  [
    'refusal with a message',
    refused(429, {code: 'LIMIT', message: 'Too many plans today'}),
    'Too many plans today',
  ],
  [
    'internal server error',
    refused(500, {message: 'relation "plans" missing'}),
    'Could not build the plan. Try again.',
  ],
  ['UserFacingError', new UserFacingError('No plan came back'), 'No plan came back'],
  [
    'unexpected exception',
    new TypeError('x is not a function'),
    'Could not build the plan. Try again.',
  ],
  ['undefined', undefined, 'Could not build the plan. Try again.'],
])('error message for: %s', (_situation, error, text) => {
  expect(getDayPlanErrorMessage(error)).toBe(text)
})
