import {createStoreWorld} from '../../../testing/dataStore'
import {flushPromises} from '../../../testing/virtualClock'
import type {Task} from '@/data/types'
import {i18n} from '@/i18n/i18n'
import {miscCopy} from '@/i18n/miscCopy'
import {EMPTY_TASK_RUN_INPUT_DRAFT, serializeTaskRunInput} from '../answers/hitlAnswers'
import {createTaskHelp} from './createTaskHelp'
import {createTaskHelpRunIndex} from './runIndex'

beforeAll(() => i18n.setLanguage('en'))

const {temporaryError, temporaryStartError, staleAnswer, consentRequired, prepareFailed, timeout} =
  miscCopy.helpTask

/**
 * Creates a service with one account. `addDevice` adds a device, whose `open` opens the help sheet
 * for a task.
 */
function createHelpWorld() {
  const world = createStoreWorld()
  world.request('PATCH', '/users/me', {aiProcessingEnabled: true})

  async function addDevice(seed = 1) {
    const device = world.addDevice(undefined, seed)
    await device.start({session: {...device.facts, hasAiConsent: true}})
    let isAllowed = true
    const index = createTaskHelpRunIndex(device.storage)
    const help = createTaskHelp(
      () => ({
        apiFetch: device.facts.apiFetch,
        requestConsent: async () => isAllowed,
        loadSettings: async () => ({
          locale: 'en',
          timezone: 'Europe/Berlin',
          hasNotificationChannel: true,
        }),
        ensureTaskSynced: device.data.ensureTaskSynced,
        createSubtask: device.data.createSubtask,
      }),
      {clock: world.clock, index},
    )
    device.data.subscribeRealtime('TASK_HELP_RUN_UPDATED', help.receive)
    const task = (id: string) => device.data.tasks.find(one => one.id === id)!
    return {
      ...device,
      device,
      index,
      help,
      task,
      see: () => help.get(),
      status: () => help.get().run.status,
      refuseConsent: () => void (isAllowed = false),
      open: async (id: string, runId?: string) => {
        void help.open(task(id), runId)
        await flushPromises()
      },
      send: (freeResponse: string) => {
        const {inputRequest, revision} = help.get().run
        const draft = {...EMPTY_TASK_RUN_INPUT_DRAFT, freeResponse}
        return help.submitAnswer(
          serializeTaskRunInput(inputRequest!, draft, {expectedRevision: revision}),
        )
      },
    }
  }

  return {
    ...world,
    addDevice,
    /** Advances the clock of the devices and of the service. */
    pass: async (seconds: number) => {
      for (let second = 0; second < seconds; second += 1) {
        await world.clock.advance(1000)
        world.service.tick()
      }
      await flushPromises()
    },
    help: (runId: string) => world.request<{status: string}>('GET', `/task-help-runs/${runId}`),
  }
}

async function start(title = 'Plan the trip') {
  const world = createHelpWorld()
  const phone = await world.addDevice()
  const {id} = (await phone.data.createTask({title})) as Task
  await phone.open(id)
  return {world, phone, taskId: id, runId: phone.see().followedRunId!}
}

test('task help asks a question, proposes subtasks after the answer, and creates the selected ones', async () => {
  const {world, phone, taskId} = await start()
  expect(phone.status()).toBe('UNDERSTANDING')
  await world.pass(3)
  expect(phone.status()).toBe('WAITING_FOR_INPUT')
  expect(phone.task(taskId).helpRun).toMatchObject({status: 'clarification'})

  expect(await phone.send('By train')).toBe('taken')
  expect(phone.status()).toBe('PLANNING')
  await world.pass(9)
  const {run, selection} = phone.see()
  expect(run.result!.explanation).toContain('By train')
  expect(selection).toEqual(['gather', 'draft', 'check'])

  phone.help.toggleSubtask('check')
  await phone.help.createSelected()
  await flushPromises()
  expect(phone.see()).toMatchObject({run: {status: 'COMPLETED'}, createdCount: 2})
  const titles = phone.task(taskId).subtasks!.map(({title}) => title)
  expect(titles).toEqual(['Gather all that is known', 'Make a first version'])
  expect(await phone.index.readTaskHelpRunId(taskId)).toBeNull()

  phone.help.hide()
  await phone.open(taskId)
  expect(phone.see()).toMatchObject({run: {status: 'READY'}, selection: ['check']})
})

test('a task created offline is synced before task help starts', async () => {
  const world = createHelpWorld()
  const phone = await world.addDevice()
  phone.setOnline(false)
  const {id} = (await phone.data.createTask({title: 'New'})) as Task
  await phone.open(id)
  await world.pass(1)
  expect(phone.see().run).toMatchObject({status: 'FAILED', errorMessage: temporaryStartError})
  phone.setOnline(true)
  await phone.help.retry()
  expect(phone.status()).toBe('UNDERSTANDING')
})

test('if two devices answer the same question, the first answer counts and both continue', async () => {
  const {world, phone, taskId, runId} = await start()
  const tablet = await world.addDevice(2)
  await tablet.open(taskId)
  expect(tablet.see().followedRunId).toBe(runId)
  await world.pass(3)
  // The second device hasn't received the first answer yet.
  world.control.withholdEvents({event: 'TASK_HELP_RUN_UPDATED', times: 2})
  const answers = [phone.send('By train'), tablet.send('By car')]
  expect(await Promise.all(answers)).toEqual(['taken', 'outdated'])
  await world.pass(9)
  for (const device of [phone, tablet]) {
    expect(device.see()).toMatchObject({run: {status: 'READY'}, inputError: null})
    expect(device.see().run.result!.explanation).toContain('By train')
  }
})

test('an answer whose reply was lost isn’t requested again', async () => {
  const {world, phone} = await start()
  await world.pass(3)
  world.control.withholdEvents({event: 'TASK_HELP_RUN_UPDATED'})
  world.control.intercept({path: '/task-help-runs/*/input', loses: 'reply'})
  await phone.send('By train')
  expect(phone.see()).toMatchObject({run: {status: 'PLANNING'}, inputError: null, isSending: false})
})

test.each([
  ['a server error', {status: 500}, temporaryError, 'refused'],
  ['the question has changed', {status: 409}, staleAnswer, 'outdated'],
  [
    'a refusal with a message',
    {status: 400, body: {message: 'The answer is too long'}},
    'The answer is too long',
    'refused',
  ],
])('an answer fails: %s', async (_situation, reply, inputError, outcome) => {
  const {world, phone} = await start()
  await world.pass(3)
  world.control.intercept({path: '/task-help-runs/*/input', ...reply})
  expect(await phone.send('By train')).toBe(outcome)
  expect(phone.see()).toMatchObject({run: {status: 'WAITING_FOR_INPUT'}, inputError})
})

test('a late reply doesn’t affect the help for another task', async () => {
  const {world, phone, runId} = await start()
  const other = (await phone.data.createTask({title: 'Other', description: 'x'})) as Task
  world.control.intercept({path: '/task-help-runs/*/cancel', delayMs: 5000})
  const cancelling = phone.help.cancelRun()
  phone.help.hide()
  await phone.open(other.id)
  await world.pass(6)
  await cancelling
  expect(world.help(runId).status).toBe('cancelled')
  expect(phone.see()).toMatchObject({run: {status: 'PLANNING'}, isCancelling: false})
})

describe('task help that is opened again', () => {
  test('resumes its run, and shows a finished plan again', async () => {
    const {world, phone, taskId, runId} = await start()
    phone.help.hide()
    await world.pass(3)
    await phone.open(taskId)
    expect(phone.see()).toMatchObject({followedRunId: runId, run: {status: 'WAITING_FOR_INPUT'}})
    world.control.setTaskHelp({runId, status: 'ready', preview: {plan: ['Go']}})
    phone.help.hide()
    await phone.open(taskId)
    expect(phone.see()).toMatchObject({followedRunId: runId, run: {status: 'READY'}})
  })

  test('starts a new run after a failure, unless the failed run is requested', async () => {
    const {world, phone, taskId, runId} = await start()
    world.control.setTaskHelp({runId, status: 'failed', errorMessage: 'No luck'})
    await flushPromises()
    expect(phone.see().run).toMatchObject({status: 'FAILED', errorMessage: 'No luck'})
    await phone.open(taskId, runId)
    expect(phone.see().run).toMatchObject({status: 'FAILED', errorMessage: 'No luck'})
    await phone.open(taskId)
    expect(phone.status()).toBe('UNDERSTANDING')
    expect(phone.see().followedRunId).not.toBe(runId)
  })

  test('shows an error if the requested run can’t be found', async () => {
    const {phone, taskId} = await start()
    await phone.open(taskId, 'gone')
    expect(phone.see().run).toMatchObject({status: 'FAILED', errorMessage: prepareFailed})
  })

  test('shows the run that another device has just started', async () => {
    const {world, phone, taskId, runId} = await start()
    const tablet = await world.addDevice(2)
    void tablet.help.open({id: taskId, helpRun: null})
    await flushPromises()
    expect(tablet.see()).toMatchObject({followedRunId: runId, run: {status: 'UNDERSTANDING'}})
    expect(phone.see().followedRunId).toBe(runId)
  })
})

test('a run fails when its task is deleted, but not because of a proxy’s 404', async () => {
  const {world, phone, taskId} = await start()
  world.control.intercept({path: '/task-help-runs/*', status: 404, page: '<h1>Not found</h1>'})
  await phone.help.refetchRun()
  expect(phone.status()).toBe('UNDERSTANDING')
  world.request('DELETE', `/tasks/${taskId}`)
  await world.pass(3)
  await phone.help.refetchRun()
  expect(phone.see().run).toMatchObject({status: 'FAILED', errorMessage: prepareFailed})
})

test('nothing is sent without consent', async () => {
  const world = createHelpWorld()
  const phone = await world.addDevice()
  const {id} = (await phone.data.createTask({title: 'New'})) as Task
  phone.refuseConsent()
  await phone.open(id)
  expect(phone.see().run).toMatchObject({status: 'FAILED', errorMessage: consentRequired})
  expect(world.control.requests({path: '/tasks/*/help-execute'})).toEqual([])
})

test('a cancel request that times out shows an error, and the run continues', async () => {
  const {world, phone} = await start()
  world.control.intercept({path: '/task-help-runs/*/cancel', loses: 'request', delayMs: 90_000})
  void phone.help.cancelRun()
  await world.pass(61)
  expect(phone.see()).toMatchObject({cancelError: timeout, isCancelling: false})
  expect(phone.status()).toBe('WAITING_FOR_INPUT')
})

test('only newer revisions of the same run are applied', async () => {
  const {phone, taskId, runId} = await start()
  const receiveRun = (fields: object) => {
    phone.help.receive({taskId, id: runId, status: 'reviewing', ...fields})
    return phone.status()
  }
  expect(receiveRun({revision: 1})).toBe('UNDERSTANDING')
  expect(receiveRun({id: 'other', revision: 9})).toBe('UNDERSTANDING')
  expect(receiveRun({taskId: 'other', revision: 9})).toBe('UNDERSTANDING')
  phone.help.receive({})
  expect(phone.status()).toBe('UNDERSTANDING')
  expect(receiveRun({revision: 9})).toBe('REVIEWING')
  expect(receiveRun({revision: undefined, status: 'planning'})).toBe('PLANNING')
})

test('the selection of subtasks survives an update, unless the proposals change', async () => {
  const {phone, runId} = await start()
  const propose = (revision: number, ...titles: string[]) => {
    const steps = titles.map(title => ({id: title, title}))
    phone.help.receive({id: runId, revision, status: 'ready', steps})
    return phone.see().selection
  }
  expect(propose(5, 'a', 'b')).toEqual(['a', 'b'])
  phone.help.toggleSubtask('a')
  expect(propose(6, 'a', 'b')).toEqual(['b'])
  expect(propose(7, 'a', 'c')).toEqual(['a', 'c'])
})

test('the rest of a plan that is opened again can be created without duplicates', async () => {
  const {world, phone, taskId} = await start()
  await world.pass(3)
  await phone.send('By train')
  await world.pass(9)
  phone.help.toggleSubtask('check')
  await phone.help.createSelected()
  await phone.open(taskId)
  phone.help.toggleSubtask('check')
  expect(phone.see().selection).toEqual([])
  phone.help.toggleSubtask('check')
  expect(phone.see().selection).toEqual(['check'])
  await phone.help.createSelected()
  await flushPromises()
  expect(phone.task(taskId).subtasks!.map(({title}) => title)).toEqual([
    'Gather all that is known',
    'Make a first version',
    'Show it to somebody and ask for feedback',
  ])
})
