import {createStoreWorld} from '../../../testing/dataStore'
import {dataCopy} from '../copy'
import {normalizePmPortfolioResult, normalizePmProjectResult, unwrapPmResponse} from './pmReplies'
import {getPmProjectStatusRank} from '../store/pmState'

const STATE = '/workspaces/w/pm/state'
const ASSESSMENT = '/workspaces/w/pm/assessment'

async function start() {
  const world = createStoreWorld()
  const device = world.addDevice()
  Object.assign(device.facts, {hasAiConsent: true, requestAiConsent: async () => true})
  await device.start()
  return {
    world,
    device,
    data: () => device.data,
    reply: (path: string, body: unknown, delayMs = 0) =>
      world.control.intercept({path, status: 200, body, delayMs}),
    project: () => device.data.aiState.pm.projectsByWorkspaceId.w,
    portfolio: () => device.data.aiState.pm.portfolio,
  }
}

test('requests made before hydration succeed', async () => {
  const {world, device, reply, portfolio} = await start()
  const projects = [{workspaceId: 'w', assessment: {status: 'slow'}}]
  const sessions = [{id: 's', title: 'What now?'}]
  device.kill()
  reply('/pm/portfolio/state', {projects})
  reply('/ai-chat', sessions)
  await device.start({}, store => {
    void store.get().loadPmPortfolioState()
    void store.get().loadAiChatSessions()
  })
  await world.clock.advance(0)
  expect(portfolio()).toMatchObject({status: 'ready', projects})
  expect(device.data.aiState.sessions).toEqual(sessions)
})

test('the previous assessment stays visible during a new one', async () => {
  const {world, data, reply, project} = await start()
  reply(STATE, {result: {assessment: {status: 'slow'}}})
  await data().loadPmProjectState('w')
  reply(ASSESSMENT, {assessment: {status: 'on_track'}}, 5000)
  const judging = data().startPmProjectAssessment('w')
  await world.clock.advance(1000)
  expect(project()).toMatchObject({status: 'refreshing', assessment: {status: 'slow'}})
  await world.clock.advance(5000)
  await judging
  expect(project()).toMatchObject({status: 'ready', assessment: {status: 'on_track'}})
})

test('an assessment whose response became stale is loaded afterwards', async () => {
  const {world, data, reply, project} = await start()
  reply(ASSESSMENT, {assessment: {status: 'on_track'}}, 5000)
  const judging = data().startPmProjectAssessment('w')
  await world.clock.advance(0)
  reply(STATE, {assessment: {status: 'slow'}})
  await data().loadPmProjectState('w')
  reply(STATE, {assessment: {status: 'on_track'}})
  await world.clock.advance(6000)
  await judging
  expect(project()).toMatchObject({status: 'ready', assessment: {status: 'on_track'}})
})

test('after a failed summary the projects are reloaded and the error stays visible', async () => {
  const {world, data, reply, portfolio} = await start()
  const projects = [{workspaceId: 'w', assessment: null}]
  reply('/pm/portfolio/state', {projects}, 2000)
  const reading = data().loadPmPortfolioState()
  await world.clock.advance(0)
  reply('/pm/portfolio/summary', {ok: false, error: {message: 'No time now'}})
  await expect(data().startPmPortfolioSummary()).rejects.toThrow('No time now')
  reply('/pm/portfolio/state', {portfolio: {projects}})
  await world.clock.advance(3000)
  await reading
  expect(portfolio()).toMatchObject({
    status: 'ready',
    projects,
    summaryStatus: 'failed',
    summaryError: 'No time now',
  })
})

test('a failed load shows an error and the retry action', async () => {
  const {world, data, project} = await start()
  world.control.intercept({path: STATE, status: 500, body: {message: 'boom'}})
  await expect(data().loadPmProjectState('w')).rejects.toThrow()
  expect(project()).toMatchObject({
    status: 'failed',
    error: dataCopy.aiPm.assessmentLoadFailed,
    retryAction: 'reload',
  })
})

test.each([
  [{ok: false, error: 'Try later'}, 'Try later'],
  [{ok: false, error: {message: 'Try later'}, message: 'x'}, 'Try later'],
  [{ok: false, error: 'AI_PM_TIMEOUT', message: 'Try later'}, 'Try later'],
  [{ok: false, error: 'TypeError: fetch failed'}, dataCopy.aiPm.noResponse],
  [{ok: false}, dataCopy.aiPm.noResponse],
])('the response %j is an error', (reply, text) => {
  jest.spyOn(console, 'warn').mockImplementation()
  expect(() => unwrapPmResponse(reply)).toThrow(text)
})

test.each([
  [{status: 'slow'}, {assessment: {status: 'slow'}, emptyState: null}],
  [{emptyState: 'not_enough_activity'}, {assessment: null, emptyState: 'not_enough_activity'}],
  [
    {assessment: null, emptyState: 'else'},
    {assessment: null, emptyState: null},
  ],
  [[], {assessment: null, emptyState: null}],
])('the project result %j is parsed', (value, result) => {
  expect(normalizePmProjectResult(value)).toEqual(result)
})

test('a summary without its portfolio is parsed', () => {
  const summary = {id: 's', text: 'All calm'}
  expect(normalizePmPortfolioResult(summary)).toEqual({projects: [], summary, emptyState: null})
})

test('the most urgent projects are sorted first', () => {
  const statuses = ['new', 'no_data', 'on_track', undefined, 'blocked', 'slow', 'stuck']
  expect(statuses.map(getPmProjectStatusRank)).toEqual([5, 4, 3, 5, 0, 2, 1])
})
