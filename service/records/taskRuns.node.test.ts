import {createTestService} from '../testing'

function startRun() {
  let now = Date.parse('2026-03-10T08:00:00.000Z')
  const test = createTestService({now: () => now, control: true})
  test.request('PATCH', '/users/me', {aiProcessingEnabled: true})
  const agent = test.request<{id: string}>('POST', '/ai-agents', {
    name: 'Аналитик',
    instructions: 'Сравнивай варианты',
    avatar: 'tandeo-agent-avatar-01',
  })
  test.request('PUT', '/tasks/t1', {
    title: 'Выбрать ноутбук',
    description: 'До 80 000',
    status: 'inbox',
    updatedAt: null,
  })
  const {run} = test.request<{run: {id: string}}>('PATCH', '/tasks/t1', {
    assigneeType: 'AGENT',
    assigneeId: agent.id,
  })
  const setState = (state: {status: string; asksNothing?: boolean; cancelReason?: string}) =>
    test.service.control!.setTaskRun({account: test.userId, runId: run.id, ...state})
  return {...test, passTime: (ms: number) => void (now += ms), agent, run, setState}
}

test('deleting an agent fails its runs and notifies the user', () => {
  const {request, passTime, agent, run} = startRun()
  request('DELETE', `/ai-agents/${agent.id}`)
  passTime(60_000)
  expect(request('GET', `/task-runs/${run.id}`)).toMatchObject({status: 'FAILED', noteId: null})
  expect(request('GET', '/tasks/t1')).toMatchObject({currentTaskRunId: null})
  expect(request('GET', '/notifications')).toMatchObject({
    notifications: [{data: {runId: run.id, status: 'FAILED'}}],
  })
})

test('a test can pause a run without a question and continue it', () => {
  const {request, passTime, run, setState} = startRun()
  expect(setState({status: 'NEEDS_REVIEW', asksNothing: true})).toMatchObject({inputRequest: null})
  passTime(600_000)
  expect(request('GET', `/task-runs/${run.id}`)).toMatchObject({status: 'NEEDS_REVIEW'})
  expect(setState({status: 'CANCELLED', cancelReason: 'INPUT_TIMED_OUT'})).toMatchObject({
    cancelReason: 'INPUT_TIMED_OUT',
  })
})

test('unassigning an agent’s task cancels the run without naming another agent', () => {
  const {request, run} = startRun()
  request('PATCH', '/tasks/t1', {assigneeId: null})
  expect(request('GET', `/task-runs/${run.id}`)).toMatchObject({
    status: 'CANCELLED',
    cancelReason: 'USER_CANCELLED',
  })
})
