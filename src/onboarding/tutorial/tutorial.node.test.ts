import {createTestService} from '../../../service/testing'
import {createSessionDevice} from '../../../testing/sessionDevice'
import {flushPromises} from '../../../testing/virtualClock'
import {isStepDone} from './record'
import {createTutorial, initialOnboardingSuppressedKey, readTutorial} from './tutorial'

async function begin({hasAiConsent = true} = {}) {
  const world = createTestService()
  const device = createSessionDevice(world.service)
  const session = await device.start()
  await session.get().loginWithEmail(world.email, world.password)
  await flushPromises()
  const tutorial = createTutorial(device.plain, device.clock)
  const follow = () => tutorial.setAccount({...session.get(), hasAiConsent})
  follow()
  session.subscribe(follow)
  await flushPromises()
  const seen = () => {
    const {user, ...auth} = session.get()
    return readTutorial(tutorial.get(), {...auth, hasAiConsent, userId: user?.id})
  }
  const completions = () =>
    world.control.requests({method: 'PATCH'}).filter(({path}) => path.startsWith('/onboarding/'))
  return {...world, device, session, seen, completions, ...tutorial.operations}
}

test('a step done twice at once is sent once, and ends the guide that led to it', async () => {
  const {completeStep, startGuide, seen, completions} = await begin()
  startGuide('smartCapture')
  expect(seen()).toMatchObject({activeGuide: 'smartCapture', shouldSuppressPrompts: true})
  await Promise.all([completeStep('smartCapture'), completeStep('smart_capture')])
  await completeStep('smartCapture')
  await completeStep('unknown')
  expect(completions().map(({path}) => path)).toEqual(['/onboarding/steps/smart_capture'])
  expect(seen()).toMatchObject({
    activeGuide: null,
    progress: {completed: 1, percent: 17, total: 6},
  })
})

test('without consent no step needs AI, and none can be done or pointed at', async () => {
  const {completeStep, startGuide, seen, completions} = await begin({hasAiConsent: false})
  startGuide('smartCapture')
  await completeStep('smartCapture')
  expect(completions()).toEqual([])
  expect(seen().activeGuide).toBeNull()
  expect(seen().steps.map(({stepKey}) => stepKey)).toEqual([
    'manual_task',
    'calendar_event',
    'note',
  ])
})

test('a step that could not be saved stays open and can be done again', async () => {
  const {completeStep, seen, control} = await begin()
  jest.spyOn(console, 'warn').mockImplementationOnce(() => {})
  control.intercept({path: '/onboarding/steps/note', status: 500, times: 1})
  await completeStep('note')
  expect(seen().progress.completed).toBe(0)
  await completeStep('note')
  expect(seen().progress.completed).toBe(1)
})

test('what was done while the service could not be told is ticked a little later', async () => {
  const {completeTutorialAction, seen, control, completions, device} = await begin()
  const isTicked = (key: string) => isStepDone(seen().steps.find(({stepKey}) => stepKey === key)!)
  jest.spyOn(console, 'warn').mockImplementationOnce(() => {})
  control.intercept({path: '/onboarding/steps/smart_capture', status: 503, times: 1})
  completeTutorialAction('capture')
  completeTutorialAction('event')
  await flushPromises()
  expect([isTicked('smart_capture'), isTicked('calendar_event')]).toEqual([false, true])
  await device.clock.advance(60_000)
  expect(isTicked('smart_capture')).toBe(true)
  expect(completions()).toHaveLength(3)
})

test('fresh steps and their guide outlive a reload of the user that began before', async () => {
  const {completeStep, restartOnboarding, startGuide, seen, session, device, control} =
    await begin()
  await completeStep('note')
  control.intercept({path: '/users/me', delayMs: 2000, times: 1})
  const reload = session.get().refreshUser()
  await flushPromises()
  await restartOnboarding()
  startGuide('smartCapture')
  await device.clock.advance(3000)
  await reload
  expect(seen()).toMatchObject({activeGuide: 'smartCapture', progress: {completed: 0}})
})

test('declined, it stays away on this device until it is asked for', async () => {
  const {suppressInitialOnboarding, restartOnboarding, seen, device, session} = await begin()
  await suppressInitialOnboarding()
  const key = initialOnboardingSuppressedKey(session.get().user!.id)
  expect(device.plain.values.get(key)).toBe('true')
  expect(seen()).toMatchObject({isActive: false, shouldSuppressPrompts: false})
  await restartOnboarding()
  expect(device.plain.values.has(key)).toBe(false)
  expect(seen().isActive).toBe(true)
})

test('a restart without steps says so and changes nothing', async () => {
  const {completeStep, restartOnboarding, seen, control} = await begin()
  await completeStep('note')
  jest.spyOn(console, 'warn').mockImplementationOnce(() => {})
  control.intercept({path: '/onboarding/restart', status: 200, body: {steps: []}, times: 1})
  await expect(restartOnboarding()).rejects.toThrow(/не вернул шаги|did not return/)
  expect(seen().progress.completed).toBe(1)
})
