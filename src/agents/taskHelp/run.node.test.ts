import {isTaskHelpRunStatusValue} from './taskHelpStatus'
import {normalizeTaskHelpCommandResult, normalizeTaskHelpResponse} from './run'

const question = {id: 'q1', question: 'Which city?'}
const resultOf = (fields: object) => normalizeTaskHelpResponse({id: 'r1', ...fields}).result

test('recognizes statuses of the service, but not those of the app', () => {
  expect(isTaskHelpRunStatusValue(' Ready ')).toBe(true)
  expect(isTaskHelpRunStatusValue('resolving_input')).toBe(false)
  expect(isTaskHelpRunStatusValue('readyish')).toBe(false)
})

test.each([
  ['bare', {id: 'r1', taskId: 't1', status: 'planning', revision: 3}],
  ['in an envelope', {data: {taskId: 't1', run: {runId: 'r1', status: 'PLANNING', sequence: 3}}}],
  ['beside its task', {taskId: 't1', taskHelpRun: {id: ' r1 ', status: 'planning', revision: 3}}],
])('reads a run that comes %s', (_situation, payload) => {
  expect(normalizeTaskHelpResponse(payload)).toMatchObject({
    id: 'r1',
    taskId: 't1',
    status: 'PLANNING',
    revision: 3,
    result: null,
  })
})

test('returns an empty run for a payload without one', () => {
  expect(normalizeTaskHelpResponse([{id: 'r1'}])).toMatchObject({id: null, status: 'UNDERSTANDING'})
  expect(normalizeTaskHelpResponse({revision: '4', sequence: 7}).revision).toBeNull()
})

describe('questions', () => {
  test('set the run’s status to waiting, even if the service reports “understanding”', () => {
    const run = normalizeTaskHelpResponse({
      id: 'r1',
      status: 'understanding',
      questions: [question],
    })
    expect(run).toMatchObject({status: 'WAITING_FOR_INPUT', inputRequestId: 'r1'})
    expect(run.inputRequest).toMatchObject({id: 'r1', questions: [{text: 'Which city?'}]})
  })

  test('that can’t be shown or answered are left out', () => {
    const questions = [{id: 'q1'}, {text: 'Why?'}, 'When?']
    const run = normalizeTaskHelpResponse({id: 'r1', clarification: {id: 'i1', questions}})
    expect(run).toMatchObject({status: 'UNDERSTANDING', inputRequest: null})
  })

  test('can have options as strings or objects', () => {
    const options = [' Rome ', '', {id: 'o2', name: 'Oslo'}, {id: 'o3'}, 5]
    const run = normalizeTaskHelpResponse({id: 'r1', questions: [{...question, options}]})
    expect(run.inputRequest!.questions[0]!.options).toEqual([
      {id: null, label: 'Rome'},
      {id: 'o2', label: 'Oslo'},
    ])
  })
})

describe('the result', () => {
  test('can be only a summary', () => {
    expect(resultOf({preview: {summary: ' Do it '}})).toMatchObject({
      explanation: 'Do it',
      plan: [],
    })
    expect(resultOf({preview: {}, summary: 'not the preview’s'})).toBeNull()
  })

  test('can have an approach that is a text or the plan itself', () => {
    expect(resultOf({approach: ['', 'Call']})).toMatchObject({
      approach: null,
      plan: [{id: 'plan-2', title: 'Call'}],
    })
    expect(resultOf({approach: 'Slowly', nextSteps: ['Call']})).toMatchObject({
      approach: 'Slowly',
      plan: [{title: 'Call'}],
    })
  })

  test('sorts the proposed subtasks; one without an order keeps its position', () => {
    const steps = [{title: 'a'}, {title: 'b', order: 5}, {title: 'c'}, {title: 'd', order: 1}]
    const titles = resultOf({steps})!.proposedSubtasks.map(({title}) => title)
    expect(titles).toEqual(['a', 'd', 'c', 'b'])
  })

  test('accepts alternative field names in proposals', () => {
    const proposals = [{description: 'Ask Ann', dependencies: ['s1', ' s1', 4]}, 'Write']
    expect(resultOf({suggestedTasks: proposals})!.proposedSubtasks).toMatchObject([
      {id: 'subtask-1', title: 'Ask Ann', description: 'Ask Ann', dependsOn: ['s1']},
      {id: 'subtask-2', title: 'Write', selectedByDefault: true},
    ])
  })
})

test.each([
  [{}, {accepted: true, runStatus: null}],
  [
    {status: 'OK', revision: 4},
    {accepted: true, revision: 4},
  ],
  [{status: 'stale'}, {accepted: false}],
  [{runStatus: 'needs_input'}, {runStatus: 'WAITING_FOR_INPUT'}],
])('reads the reply %j to a command', (reply, result) => {
  expect(normalizeTaskHelpCommandResult(reply)).toMatchObject(result)
})
