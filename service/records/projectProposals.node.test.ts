import {createTestService} from '../testing'

function start() {
  const test = createTestService({now: () => Date.parse('2026-03-10T08:00:00.000Z')})
  test.request('PATCH', '/users/me', {aiProcessingEnabled: true})
  const propose = (userText: string, answers?: object[]) =>
    test.request<{status: string; workspaceDraft: Record<string, unknown>}>(
      'POST',
      '/ai/workspaces/create',
      {userText, locale: 'ru', timezone: 'Europe/Berlin', now: '', answers},
    )
  return {...test, propose}
}

test('the first answer is a question, the next one a plan for the available time', () => {
  const {propose} = start()
  expect(propose('Какая погода?')).toMatchObject({status: 'not_workspace_request'})
  expect(propose('построить лодку')).toMatchObject({
    status: 'needs_clarification',
    questions: [{id: 'horizon', required: true}, {id: 'first'}],
  })
  const answers = [{questionId: 'horizon', answer: 'Две недели'}]
  expect(propose('построить лодку', answers).workspaceDraft).toMatchObject({
    name: 'Построить лодку',
    phases: [{status: 'current'}, {status: 'planned'}, {plannedEnd: '2026-03-24'}],
  })
})

test.each([
  ['Хочу построить деревянную лодку и спустить её на воду летом', 'Построить деревянную лодку'],
  ['I want to open a small bakery in the old town, with my sister', 'Open a small bakery'],
  ['Ремонт кухни: плитка, мебель и свет', 'Ремонт кухни'],
])('the workspace from "%s" gets a short name', (text, name) => {
  expect(start().propose(text, []).workspaceDraft).toMatchObject({name, goal: text})
})

test('a confirmed proposal is created once, without the items that the user removed', () => {
  const {propose, request} = start()
  const {workspaceDraft} = propose('Построить лодку', [])
  const confirm = () =>
    request<{workspace: {id: string}}>(
      'POST',
      '/ai/workspaces/create/confirm',
      {workspaceDraft: {...workspaceDraft, calendarEvents: []}},
      {'Idempotency-Key': 'workspace-confirm-1'},
    ).workspace.id
  const id = confirm()
  expect(confirm()).toBe(id)
  const inProject = (kind: string) =>
    request<{workspaceId: string | null}[]>('GET', `/${kind}`).filter(
      ({workspaceId}) => workspaceId === id,
    )
  expect(request('GET', '/workspaces')).toHaveLength(1)
  expect(['tasks', 'events', 'notes'].map(kind => inProject(kind).length)).toEqual([3, 0, 1])
})
