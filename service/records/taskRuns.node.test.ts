import {createTestService} from '../testing'

function atWork() {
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
  const put = (state: {status: string; asksNothing?: boolean; cancelReason?: string}) =>
    test.service.control!.setTaskRun({account: test.userId, runId: run.id, ...state})
  return {...test, passTime: (ms: number) => void (now += ms), agent, run, put}
}

test('a run whose agent is deleted fails and says so', () => {
  const {request, passTime, agent, run} = atWork()
  request('DELETE', `/ai-agents/${agent.id}`)
  passTime(60_000)
  expect(request('GET', `/task-runs/${run.id}`)).toMatchObject({status: 'FAILED', noteId: null})
  expect(request('GET', '/tasks/t1')).toMatchObject({currentTaskRunId: null})
  expect(request('GET', '/notifications')).toMatchObject({
    notifications: [{data: {runId: run.id, status: 'FAILED'}}],
  })
})

test('a test can stop a run without a question and let it go on', () => {
  const {request, passTime, run, put} = atWork()
  expect(put({status: 'NEEDS_REVIEW', asksNothing: true})).toMatchObject({inputRequest: null})
  passTime(600_000)
  expect(request('GET', `/task-runs/${run.id}`)).toMatchObject({status: 'NEEDS_REVIEW'})
  expect(put({status: 'CANCELLED', cancelReason: 'INPUT_TIMED_OUT'})).toMatchObject({
    cancelReason: 'INPUT_TIMED_OUT',
  })
})

test('a task that is taken from its agent and given to nobody doesn’t say that another agent has it', () => {
  const {request, run} = atWork()
  request('PATCH', '/tasks/t1', {assigneeId: null})
  expect(request('GET', `/task-runs/${run.id}`)).toMatchObject({
    status: 'CANCELLED',
    cancelReason: 'USER_CANCELLED',
  })
})
