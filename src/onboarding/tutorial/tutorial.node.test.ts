import {createTestService} from '../../../service/testing'
import {createSessionDevice} from '../../../testing/sessionDevice'
import {flushPromises} from '../../../testing/virtualClock'
import {createTutorialStore, initialOnboardingSuppressedKey, getTutorialState} from './tutorial'

async function startTutorial({hasAiConsent = true} = {}) {
  const world = createTestService()
  const device = createSessionDevice(world.service)
  const session = await device.start()
  await session.get().loginWithEmail(world.email, world.password)
  await flushPromises()
  const tutorial = createTutorialStore(device.plain)
  const updateAccount = () => tutorial.setAccount({...session.get(), hasAiConsent})
  updateAccount()
  session.subscribe(updateAccount)
  await flushPromises()
  const readState = () => {
    const {user, ...auth} = session.get()
    return getTutorialState(tutorial.get(), {...auth, hasAiConsent, userId: user?.id})
  }
  const completions = () =>
    world.control.requests({method: 'PATCH'}).filter(({path}) => path.startsWith('/onboarding/'))
  return {...world, device, session, readState, completions, ...tutorial.operations}
}

test('a step completed twice at once is sent once and ends its guide', async () => {
  const {completeStep, startGuide, readState, completions} = await startTutorial()
  startGuide('smartCapture')
  expect(readState()).toMatchObject({activeGuide: 'smartCapture', shouldSuppressPrompts: true})
  await Promise.all([completeStep('smartCapture'), completeStep('smart_capture')])
  await completeStep('smartCapture')
  await completeStep('unknown')
  expect(completions().map(({path}) => path)).toEqual(['/onboarding/steps/smart_capture'])
  expect(readState()).toMatchObject({
    activeGuide: null,
    progress: {completed: 1, percent: 17, total: 6},
  })
})

test('without AI consent, AI steps are hidden and can’t be completed or started', async () => {
  const {completeStep, startGuide, readState, completions} = await startTutorial({
    hasAiConsent: false,
  })
  startGuide('smartCapture')
  await completeStep('smartCapture')
  expect(completions()).toEqual([])
  expect(readState().activeGuide).toBeNull()
  expect(readState().steps.map(({stepKey}) => stepKey)).toEqual([
    'manual_task',
    'calendar_event',
    'note',
  ])
})

test('a step that fails to save stays open and can be completed again', async () => {
  const {completeStep, readState, control} = await startTutorial()
  jest.spyOn(console, 'warn').mockImplementationOnce(() => {})
  control.intercept({path: '/onboarding/steps/note', status: 500, times: 1})
  await completeStep('note')
  expect(readState().progress.completed).toBe(0)
  await completeStep('note')
  expect(readState().progress.completed).toBe(1)
})

test('a stale user response doesn’t undo a restart of the tutorial', async () => {
  const {completeStep, restartOnboarding, startGuide, readState, session, device, control} =
    await startTutorial()
  await completeStep('note')
  control.intercept({path: '/users/me', delayMs: 2000, times: 1})
  const reload = session.get().refreshUser()
  await flushPromises()
  await restartOnboarding()
  startGuide('smartCapture')
  await device.clock.advance(3000)
  await reload
  expect(readState()).toMatchObject({activeGuide: 'smartCapture', progress: {completed: 0}})
})

test('a declined tutorial stays hidden on this device until it is restarted', async () => {
  const {suppressInitialOnboarding, restartOnboarding, readState, device, session} =
    await startTutorial()
  await suppressInitialOnboarding()
  const key = initialOnboardingSuppressedKey(session.get().user!.id)
  expect(device.plain.values.get(key)).toBe('true')
  expect(readState()).toMatchObject({isActive: false, shouldSuppressPrompts: false})
  await restartOnboarding()
  expect(device.plain.values.has(key)).toBe(false)
  expect(readState().isActive).toBe(true)
})

test('a restart that returns no steps fails and changes nothing', async () => {
  const {completeStep, restartOnboarding, readState, control} = await startTutorial()
  await completeStep('note')
  jest.spyOn(console, 'warn').mockImplementationOnce(() => {})
  control.intercept({path: '/onboarding/restart', status: 200, body: {steps: []}, times: 1})
  await expect(restartOnboarding()).rejects.toThrow(/не вернул шаги|did not return/)
  expect(readState().progress.completed).toBe(1)
})
