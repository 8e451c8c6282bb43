import {ApiError} from '@/auth/api/errors'
import type {ApiFetchOptions} from '@/auth/types'
import {i18n} from '@/i18n/i18n'
import {createVirtualClock, flushPromises} from '../../../testing/virtualClock'
import {createPlanner, PLAN_GENERATE_TIMEOUT_MS, type PlannerOptions, shownVariant} from './planner'

beforeAll(() => i18n.setLanguage('en'))

const planNamed = (headline: string, strategy = 'realistic') => ({
  headline,
  strategy,
  primaryTasks: [{id: 'milk', title: 'Milk', reason: 'Shop closes'}],
})

/** Creates a planner whose requests the test resolves in any order. */
function createTestPlanner(change: Partial<PlannerOptions> = {}) {
  const clock = createVirtualClock('2025-03-10T09:00:00.000Z')
  const values = new Map<string, string>()
  const storage = {
    getItem: async (key: string) => values.get(key) ?? null,
    setItem: async (key: string, value: string) => void values.set(key, value),
    removeItem: async (key: string) => void values.delete(key),
  }
  const requests: {
    path: string
    body: Record<string, unknown>
    answer: (reply: unknown) => void
    refuse: (error: unknown) => void
  }[] = []
  const calls: string[] = []
  const options: PlannerOptions = {
    userId: 'anna',
    isAuthenticated: true,
    apiFetch: (path, {body, signal}: ApiFetchOptions = {}) =>
      new Promise((answer, refuse) => {
        signal?.addEventListener('abort', () =>
          refuse(Object.assign(new Error('aborted'), {name: 'AbortError'})),
        )
        requests.push({path, body: JSON.parse(body as string), answer, refuse})
      }),
    requestAiConsent: async () => true,
    askToSignIn: () => void calls.push('sign in'),
    todayPlan: null,
    tasks: [],
    onApplied: plan => void calls.push(`applied ${plan.headline}`),
    onClose: () => void calls.push('closed'),
    onReset: async () => void calls.push('reset'),
    ...change,
  }
  const start = () => createPlanner({clock, storage}, options)
  return {clock, values, storage, requests, calls, options, start, planner: start()}
}

async function withDraft(reply: unknown = {plans: [planNamed('Calm day')]}) {
  const world = createTestPlanner()
  void world.planner.generatePlan()
  await flushPromises()
  world.requests[0]!.answer(reply)
  await world.clock.advance(900)
  return world
}

test('a generated plan is restored after a restart and can be applied', async () => {
  const {planner, start, clock, requests, calls, values} = createTestPlanner()
  await planner.open()
  expect(planner.get().step).toBe('configuring')
  planner.setMode('focus')
  planner.setWorkspace('home')
  planner.setMode('catch_up')
  planner.setContext(' Slowly ')
  planner.addToUserContext('No calls')
  void planner.generatePlan()
  await flushPromises()
  expect(requests[0]).toMatchObject({
    path: '/ai-plan/generate',
    body: {
      date: '2025-03-10',
      timezone: 'Europe/Berlin',
      mode: 'catch_up',
      strategy: 'ambitious',
      workspaceId: 'home',
      context: 'Slowly; No calls',
    },
  })
  requests[0]!.answer({sourceHash: 'h', plans: [planNamed('A'), planNamed('B', 'ambitious')]})
  await clock.advance(899)
  expect(planner.get().step).toBe('generating')
  await clock.advance(1)
  expect(planner.get().step).toBe('preview')
  expect(shownVariant(planner.get())).toMatchObject({headline: 'B'})

  const next = start()
  await next.open()
  expect(next.get()).toMatchObject({step: 'preview', mode: 'balanced'})
  void next.applyPlan()
  void next.applyPlan()
  await flushPromises()
  expect(requests).toHaveLength(2)
  expect(requests[1]).toMatchObject({
    path: '/ai-plan',
    body: {
      sourceHash: 'h',
      headline: 'A',
      tasks: {primaryTasks: [{id: 'milk', reason: 'Shop closes'}], unclearTasks: []},
    },
  })
  requests[1]!.answer({headline: 'A'})
  await flushPromises()
  expect(calls).toEqual(['applied A', 'closed'])
  expect(values.size).toBe(0)
})

test('only the latest request’s plan is shown', async () => {
  const {planner, clock, requests} = createTestPlanner()
  void planner.generatePlan()
  await flushPromises()
  planner.cancelGeneration()
  void planner.generatePlan()
  await flushPromises()
  requests[1]!.answer(planNamed('Second'))
  await clock.advance(2000)
  requests[0]!.refuse(new Error('late'))
  await clock.advance(2000)
  expect(planner.get()).toMatchObject({step: 'preview', draft: {plans: [{headline: 'Second'}]}})
})

test('a request that takes too long times out', async () => {
  const {planner, clock} = createTestPlanner()
  void planner.generatePlan()
  await clock.advance(PLAN_GENERATE_TIMEOUT_MS - 1)
  expect(planner.get().step).toBe('generating')
  await clock.advance(1)
  expect(planner.get()).toMatchObject({
    step: 'error',
    error: 'The AI is taking too long. Try building the plan again.',
  })
})

test('a draft opens in the mode it was generated in', async () => {
  const {start} = await withDraft(planNamed('Deep day', 'deep_focus'))
  const next = start()
  await next.open()
  expect(next.get()).toMatchObject({step: 'preview', mode: 'focus'})
})

test('a response without a plan shows an error', async () => {
  const {planner} = await withDraft({plans: []})
  expect(planner.get()).toMatchObject({
    step: 'error',
    error: 'The AI did not return a finished plan. Try building it again.',
  })
})

test.each([
  ['signed out', {isAuthenticated: false}, ['sign in']],
  ['without consent', {requestAiConsent: async () => false}, []],
])('%s no request is sent', async (_situation, change, expected) => {
  const {planner, requests, calls} = createTestPlanner(change)
  await planner.generatePlan()
  expect({requests, calls}).toEqual({requests: [], calls: expected})
  expect(planner.get().step).toBe('configuring')
})

test('a draft that could not be applied is kept', async () => {
  const {planner, requests, calls} = await withDraft()
  void planner.applyPlan()
  await flushPromises()
  requests[1]!.refuse(new ApiError(500, 'boom', {message: 'boom'}))
  await flushPromises()
  expect(planner.get()).toMatchObject({
    step: 'error',
    error: 'Could not apply the plan. Try again.',
    isApplying: false,
  })
  await planner.open()
  expect(planner.get().step).toBe('preview')
  expect(calls).toEqual([])
})

test('a failing device storage prevents neither generating nor applying a plan', async () => {
  const world = createTestPlanner()
  const full = async () => Promise.reject(new Error('disk full'))
  Object.assign(world.storage, {setItem: full, removeItem: full})
  const {planner, clock, requests, calls} = world
  void planner.generatePlan()
  await flushPromises()
  requests[0]!.answer(planNamed('Calm day'))
  await clock.advance(900)
  expect(planner.get().step).toBe('preview')
  void planner.applyPlan()
  await flushPromises()
  requests[1]!.answer({headline: 'Calm day'})
  await flushPromises()
  expect(calls).toEqual(['applied Calm day', 'closed'])
})

test('yesterday’s draft can’t be applied today', async () => {
  const {planner, clock, requests} = await withDraft()
  await clock.advance(24 * 3_600_000)
  await planner.applyPlan()
  expect(requests).toHaveLength(1)
  expect(planner.get().step).toBe('outdated')
  await planner.discardOutdatedDraft()
  expect(planner.get()).toMatchObject({step: 'configuring', draft: null})
})

test('a plan requested by one user is not shown to the next user', async () => {
  const {planner, clock, requests, options, values} = createTestPlanner()
  void planner.generatePlan()
  await flushPromises()
  planner.setOptions({...options, userId: 'boris'})
  await planner.open()
  requests[0]!.answer(planNamed('Anna’s day'))
  await clock.advance(900)
  expect(planner.get()).toMatchObject({step: 'configuring', draft: null})
  expect(values.size).toBe(0)
})

test('an applied plan opens in the mode it was generated in, until it is deleted', async () => {
  const todayPlan = {id: 'p', headline: 'Deep day', strategy: 'deep_focus'}
  const {planner, calls} = createTestPlanner({todayPlan})
  await planner.open()
  expect(planner.get()).toMatchObject({step: 'preview', draft: null, mode: 'focus'})
  await planner.resetPlan()
  expect(calls).toEqual(['reset'])
  expect(planner.get()).toMatchObject({step: 'configuring', isDeleting: false})
})
