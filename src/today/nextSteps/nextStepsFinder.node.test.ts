import {ApiError, UserFacingError} from '@/auth/api/errors'
import type {Task, Workspace} from '@/data/types'
import {i18n} from '@/i18n/i18n'
import {createNextStepsFinder, type NextStepsFinderOptions} from './nextStepsFinder'

beforeAll(() => i18n.setLanguage('en'))

const home = {id: 'home', name: 'Home'} as Workspace
const call = {id: 'a/b', title: 'Call the bank', workspaceId: 'home'}
const rest = {id: 'rest', title: 'Rest'}

function createFinder(replies: unknown[], change: Partial<NextStepsFinderOptions> = {}) {
  const requests: {path: string; body: Record<string, unknown>}[] = []
  const tasks: Partial<Task>[] = []
  const finder = createNextStepsFinder(
    {now: () => Date.parse('2026-03-10T12:00:00Z')},
    {
      isAuthenticated: true,
      apiFetch: async (path, options) => {
        requests.push({path, body: JSON.parse(options?.body as string)})
        const reply = await replies.shift()
        if (reply instanceof Error) throw reply
        return reply
      },
      requestAiConsent: async () => true,
      askToSignIn: () => {},
      workspaces: [home],
      onCreateTask: async task => void tasks.push(task),
      ...change,
    },
  )
  return {finder, requests, tasks}
}

test('selected steps become tasks for today', async () => {
  const {finder, tasks} = createFinder([{steps: [call, rest]}])
  await finder.requestNextStep()
  finder.toggleStep('rest')
  await Promise.all([finder.addSelectedSteps('today'), finder.addSelectedSteps('workspace')])
  expect(tasks).toMatchObject([{title: 'Call the bank', workspaceId: 'home', status: 'today'}])
  expect(finder.get()).toMatchObject({
    phase: 'success',
    added: {target: 'today', count: 1, workspace: home},
  })
})

test('steps added to several projects report no single project', async () => {
  const {finder} = createFinder([{steps: [call, {...call, id: 'paint', workspaceId: 'boat'}]}])
  await finder.requestNextStep()
  await finder.addSelectedSteps('workspace')
  expect(finder.get().added).toEqual({target: 'workspace', count: 2, workspace: undefined})
})

test('a step without a project is added only if the user selected a project', async () => {
  const {finder, tasks} = createFinder([{steps: [call, rest]}, {steps: [rest]}])
  await finder.requestNextStep()
  await finder.addSelectedSteps('workspace')
  expect(finder.get()).toMatchObject({
    phase: 'error',
    error: 'AI did not pick a project for one of the steps',
  })
  expect(tasks).toEqual([])

  finder.changeContext()
  finder.setContext('home')
  await finder.requestNextStep()
  await finder.addSelectedSteps('workspace')
  expect(tasks).toMatchObject([{title: 'Rest', workspaceId: 'home', status: 'inbox'}])
})

test('without the regenerate endpoint, the request falls back to the first step’s own endpoint', async () => {
  const missing = new ApiError(404, 'HTTP 404')
  const {finder, requests} = createFinder([{steps: [call, rest]}, missing, {steps: [rest]}])
  await finder.requestNextStep()
  await finder.requestNextStep('regenerate')
  expect(requests.map(({path}) => path)).toEqual([
    '/ai/next-step/generate',
    '/ai/next-step/regenerate',
    '/ai/next-step/a%2Fb/regenerate',
  ])
  expect(requests[2]!.body.previousSteps).toMatchObject([{id: 'a/b'}, {id: 'rest'}])
  expect(finder.get().steps).toHaveLength(1)
})

test('a failed search keeps the old steps, and a retry requests different ones', async () => {
  const {finder, requests} = createFinder([{steps: [call]}, new TypeError('Failed to fetch'), {}])
  await finder.requestNextStep()
  await finder.requestNextStep('regenerate')
  expect(finder.get()).toMatchObject({
    phase: 'error',
    error: 'No connection to the server. Check the internet and try again.',
    steps: [{id: 'a/b'}],
  })
  await finder.retry()
  expect(requests.at(-1)!.path).toBe('/ai/next-step/regenerate')
  expect(finder.get()).toMatchObject({phase: 'error', error: 'Could not find next steps'})
})

test('the refusal of a new task is shown', async () => {
  const refuse = async () =>
    Promise.reject(new UserFacingError('You may only look at this project'))
  const {finder} = createFinder([{steps: [call]}], {onCreateTask: refuse})
  await finder.requestNextStep()
  await finder.addSelectedSteps('today')
  expect(finder.get()).toMatchObject({
    phase: 'error',
    error: 'You may only look at this project',
    addingTarget: null,
  })
})

test('a response that arrives after the sheet was reopened is ignored', async () => {
  let answer = (_reply: unknown) => {}
  const {finder} = createFinder([new Promise(resolve => (answer = resolve))])
  const search = finder.requestNextStep()
  await Promise.resolve()
  finder.open()
  answer({steps: [call]})
  await search
  expect(finder.get()).toMatchObject({phase: 'input', steps: []})
})
