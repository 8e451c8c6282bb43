import {createTestService} from '../testing'

const NOON = Date.parse('2026-03-10T12:00:00.000Z')

function setUp() {
  const anna = createTestService({now: () => NOON})
  const addTask = (id: string, fields: object) =>
    anna.request('PUT', `/tasks/${id}`, {title: id, updatedAt: null, ...fields})
  const generate = (body: object = {}) =>
    anna.call('POST', '/ai-plan/generate', {date: '2026-03-10', mode: 'balanced', ...body})
  return {...anna, addTask, generate}
}

const allowAi = ({request}: ReturnType<typeof setUp>) =>
  request('PATCH', '/users/me', {aiProcessingEnabled: true})

test('a plan needs AI consent and something to plan', () => {
  const anna = setUp()
  expect(anna.generate()).toMatchObject({status: 403, body: {code: 'AI_CONSENT_REQUIRED'}})
  allowAi(anna)
  expect(anna.generate()).toMatchObject({status: 400, body: {code: 'NO_INPUT'}})
})

test('a light day keeps the most urgent tasks, and applying the plan moves the others', () => {
  const anna = setUp()
  allowAi(anna)
  const today = {scheduledAt: '2026-03-10T08:00:00.000Z'}
  for (const id of ['a', 'b', 'c']) anna.addTask(id, today)
  anna.addTask('late', {scheduledAt: '2026-03-08T08:00:00.000Z'})
  anna.addTask('urgent', {...today, priority: 'urgent', durationMinutes: 90})
  anna.addTask('some day', {})
  anna.addTask('ticked', {...today, completedAt: '2026-03-10T09:00:00.000Z'})
  const draft = anna.generate({mode: 'light_day'}).body as {sourceHash: string}
  expect(draft).toMatchObject({
    date: '2026-03-10',
    movedTasks: [{task: {id: 'b'}}, {task: {id: 'c'}}],
    plans: [
      {
        headline: expect.stringContaining('Пример'),
        metrics: {tasksCount: 4, estimatedMinutes: 150},
        primaryTasks: [{id: 'urgent'}, {id: 'late', reason: 'Просрочено'}],
        secondaryTasks: [{id: 'a'}],
        unclearTasks: [{id: 'some day'}],
      },
    ],
  })
  const wallTimeToDate = (id: string) => anna.request('GET', `/tasks/${id}`).scheduledAt
  expect(wallTimeToDate('b')).toBe(today.scheduledAt)
  anna.request('PATCH', '/tasks/c', {scheduledAt: '2026-03-15T08:00:00.000Z'})
  anna.request('POST', '/ai-plan', {date: '2026-03-10', sourceHash: draft.sourceHash})
  expect(['a', 'b', 'c'].map(wallTimeToDate)).toEqual([
    today.scheduledAt,
    '2026-03-11T08:00:00.000Z',
    '2026-03-15T08:00:00.000Z',
  ])
})

test('tasks planned for later and tasks assigned to others stay on their day', () => {
  const anna = setUp()
  allowAi(anna)
  anna.addTask('later', {scheduledAt: '2026-03-12T08:00:00.000Z'})
  expect(anna.generate().body).toMatchObject({code: 'NO_INPUT'})

  const {id: workspaceId} = anna.request<{id: string}>('POST', '/workspaces', {name: 'Кухня'})
  const path = `/workspace-sharing/access/${workspaceId}/invites`
  const {inviteUrl} = anna.request<{inviteUrl: string}>('POST', path, {role: 'editor'})
  const boris = anna.signIn('boris@example.com')
  boris.request('POST', `/workspace-sharing/invites/${inviteUrl.split('/').at(-1)}/accept`)
  const today = {scheduledAt: '2026-03-10T08:00:00.000Z', workspaceId}
  for (const id of ['a', 'b', 'c', 'd']) anna.addTask(id, today)
  anna.addTask('theirs', {...today, assigneeId: boris.userId})
  expect(anna.generate({mode: 'light_day'}).body).toMatchObject({movedTasks: [{task: {id: 'd'}}]})
})

test('next steps come from the workspace’s phases and tasks, fit the available time and aren’t repeated', () => {
  const anna = setUp()
  allowAi(anna)
  const phases = [{id: 'p', title: 'Стены', status: 'current'}]
  const {id} = anna.request<{id: string}>('POST', '/workspaces', {name: 'Кухня', phases})
  // A task without a time is due all day, although its day began hours ago.
  anna.addTask('Плитка', {workspaceId: id, scheduledAt: '2026-03-10T00:00:00.000Z'})
  anna.addTask('Смета', {workspaceId: id, scheduledAt: '2026-03-08T08:00:00.000Z'})
  const ask = (path: string, body: object) =>
    anna.request<{steps: {id: string; title: string}[]}>('POST', `/ai/next-step/${path}`, body)

  const {steps} = ask('generate', {contextType: 'all_workspaces'})
  expect(steps.map(({title}) => title)).toEqual([
    'Пример: решить, что делать с «Смета»',
    'Пример: выбрать три дела для этапа «Стены»',
    'Пример: записать, что уже сделано для цели',
  ])
  expect(ask('generate', {userContext: 'Есть 15 минут'}).steps).toHaveLength(2)
  expect(ask('regenerate', {workspaceId: id, previousSteps: steps}).steps).toEqual([])
})

test('an applied plan still shows the title of a deleted task', () => {
  const anna = setUp()
  anna.addTask('milk', {title: 'Купить молоко'})
  const tasks = {primaryTasks: [{id: 'milk', reason: 'Магазин скоро закроется'}]}
  anna.request('POST', '/ai-plan', {date: '2026-03-10', tasks})
  anna.request('DELETE', '/tasks/milk')
  expect(anna.request('GET', '/ai-plan?date=2026-03-10')).toMatchObject({
    plan: {tasks: {primaryTasks: [{id: 'milk', title: 'Купить молоко'}]}},
  })
})
