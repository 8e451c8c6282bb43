import {createTestService} from '../../../service/testing'
import {createMemoryStore, createSessionDevice} from '../../../testing/sessionDevice'
import {flushPromises} from '../../../testing/virtualClock'
import {createAiConsent, readConsent, voiceConsentStorageKey} from './aiConsent'

const CHOICE = {method: 'PATCH', path: '/users/me'}

async function signedIn() {
  const world = createTestService()
  const device = createSessionDevice(world.service)
  const session = await device.start()
  await session.get().loginWithEmail(world.email, world.password)
  await flushPromises()

  /** The app's part of it, started afresh with what is on the device and who is signed in. */
  const start = async () => {
    const consent = createAiConsent({keyValueStore: device.plain, clock: device.clock})
    consent.setAccount(session.get())
    session.subscribe(() => consent.setAccount(session.get()))
    await flushPromises()
    return {
      ...consent,
      held: () => readConsent(consent.get(), session.get()),
      /** What the user sees happen after a decision. */
      closeSheet: () => consent.promptOperations.finishPromptDismissal(),
    }
  }
  const choices = () => world.control.requests(CHOICE).map(({body}) => body)
  const setConsent = async (aiProcessingEnabled: boolean | null) => {
    await session.get().apiFetch('/users/me', {
      method: 'PATCH',
      body: JSON.stringify({aiProcessingEnabled}),
    })
    await session.get().refreshUser()
    world.control.forgetRequests()
  }
  return {...world, device, session, start, choices, setConsent}
}

/** Notes the answers in the order in which they come. */
function listen() {
  const answers: [string, boolean][] = []
  return {
    answers,
    ask: (name: string, request: Promise<boolean>) =>
      void request.then(answer => answers.push([name, answer])),
  }
}

test('an answer that the service never confirms can be given again', async () => {
  const {start, control, device, setConsent} = await signedIn()
  await setConsent(true)
  const {operations, held} = await start()
  control.intercept({...CHOICE, loses: 'request', delayMs: 1e9, times: 2})
  const revoked = operations.revokeAiConsent()
  void revoked.catch(() => {})
  await device.clock.advance(121_000)
  await expect(revoked).rejects.toThrow()
  expect(held()).toMatchObject({hasAiConsent: true, isAiConsentSaving: false})
  await operations.revokeAiConsent()
  expect(held().hasAiConsent).toBe(false)
})

test('features that ask at once share one prompt and go on when its sheet has gone', async () => {
  const {start, choices, setConsent} = await signedIn()
  await setConsent(false)
  const {operations, promptOperations, get, held, closeSheet} = await start()
  const {answers, ask} = listen()
  ask('plan', operations.requestAiConsent({dataLabel: 'плана'}))
  ask('voice', operations.requestVoiceConsent())
  const {prompt} = get()
  await promptOperations.allowPendingPrompt()
  ask('late', operations.requestAiConsent())
  await flushPromises()
  expect(held()).toMatchObject({hasAiConsent: true, hasVoiceConsent: false})
  expect(answers).toEqual([])
  closeSheet()
  await flushPromises()
  expect(answers).toEqual([
    ['plan', true],
    ['voice', true],
    ['late', true],
  ])
  expect(prompt?.request).toEqual({dataLabel: 'плана'})
  expect(choices()).toEqual([{aiProcessingEnabled: true}])

  ask('next', operations.requestAiConsent())
  await flushPromises()
  expect(answers.at(-1)).toEqual(['next', true])
  expect(get().prompt).toBeNull()
})

test('a choice that could not be saved leaves the prompt open and says why', async () => {
  const {control, start, setConsent} = await signedIn()
  await setConsent(null)
  const {operations, promptOperations, get, held, closeSheet} = await start()
  expect(held().isAwaitingAiConsent).toBe(true)
  const {answers, ask} = listen()
  ask('plan', operations.requestAiConsent())
  control.intercept({...CHOICE, status: 500, body: {message: 'Out of order', code: 'LATER'}})
  await promptOperations.allowPendingPrompt()
  closeSheet()
  expect(get()).toMatchObject({prompt: {decision: null}, saveError: 'Out of order'})
  await promptOperations.allowPendingPrompt()
  closeSheet()
  await flushPromises()
  expect(answers).toEqual([['plan', true]])
})

test('allowing voice gives both consents; this device remembers until the wording changes', async () => {
  const {device, start, choices, setConsent, session} = await signedIn()
  await setConsent(false)
  let consent = await start()
  void consent.operations.requestVoiceConsent()
  await consent.promptOperations.allowPendingPrompt()
  consent.closeSheet()
  expect(choices()).toEqual([{aiProcessingEnabled: true}])
  await session.get().refreshUser()

  consent = await start()
  expect(consent.held().hasVoiceConsent).toBe(true)
  const key = voiceConsentStorageKey(session.get().user!.id)
  for (const text of ['{"version":"2025-01-voice-1"}', '{}', 'null', 'no JSON']) {
    device.plain.values.set(key, text)
    expect((await start()).held().hasVoiceConsent).toBe(false)
  }
})

test('declining sends nothing, and is explained for voice alone', async () => {
  const {start, choices, setConsent} = await signedIn()
  await setConsent(false)
  const {operations, promptOperations, get, closeSheet} = await start()
  const {answers, ask} = listen()
  for (const request of [operations.requestAiConsent, operations.requestVoiceConsent]) {
    expect(get().voiceDeclinedAt).toBeNull()
    ask('feature', request())
    promptOperations.declinePendingPrompt()
    closeSheet()
    await flushPromises()
  }
  expect(get().voiceDeclinedAt).not.toBeNull()
  expect(answers).toEqual([
    ['feature', false],
    ['feature', false],
  ])
  expect(choices()).toEqual([])
})

test('a prompt closed while its choice is being saved never answers for the next one', async () => {
  const {control, device, start, setConsent} = await signedIn()
  await setConsent(true)
  const {operations, promptOperations, get, held, closeSheet} = await start()
  operations.markAiConsentMissing()
  const {answers, ask} = listen()
  ask('first', operations.requestAiConsent())
  control.intercept({...CHOICE, delayMs: 1000})
  const allowing = promptOperations.allowPendingPrompt()
  promptOperations.declinePendingPrompt()
  closeSheet()
  ask('second', operations.requestVoiceConsent())
  await device.clock.advance(1000)
  await allowing
  expect(answers).toEqual([['first', false]])
  expect(held().hasAiConsent).toBe(true)
  expect(get().prompt?.decision).toBeNull()
})

test('withdrawing, here or by the service’s refusal, ends the voice consent too', async () => {
  const {device, start, setConsent, session} = await signedIn()
  await setConsent(true)
  const key = voiceConsentStorageKey(session.get().user!.id)
  const consent = await start()
  const {operations, promptOperations} = consent
  const refuse = async () => operations.markAiConsentMissing()
  for (const withdraw of [operations.revokeAiConsent, refuse]) {
    void operations.requestVoiceConsent()
    await promptOperations.allowPendingPrompt()
    consent.closeSheet()
    expect(device.plain.values.has(key)).toBe(true)
    await withdraw()
    expect(consent.held()).toMatchObject({
      hasAiConsent: false,
      hasVoiceConsent: false,
      isAwaitingAiConsent: false,
    })
    await flushPromises()
    expect(device.plain.values.has(key)).toBe(false)
  }
})

test.each([
  ['switched off', false, 'revokeAiConsent'],
  ['refused by the service', false, 'markAiConsentMissing'],
  ['allowed', true, 'chooseOnboardingAiConsent'],
] as const)(
  'what was %s holds from the next start on, before the service has answered',
  async (_how, isGiven, choose) => {
    const {device, start, setConsent} = await signedIn()
    await setConsent(!isGiven)
    await (await start()).operations[choose](isGiven)
    await flushPromises()
    device.network.setOnline(false)
    const again = await device.start()
    const consent = createAiConsent({keyValueStore: device.plain, clock: device.clock})
    expect(again.get().isAuthenticated).toBe(true)
    expect(readConsent(consent.get(), again.get())).toMatchObject({
      hasAiConsent: isGiven,
      isAwaitingAiConsent: false,
    })
  },
)

test('another account answers for itself', async () => {
  const {control, device, session, signIn, password, start, setConsent} = await signedIn()
  await setConsent(null)
  const consent = await start()
  const {answers, ask} = listen()
  ask('anna', consent.operations.requestVoiceConsent())
  control.intercept({...CHOICE, delayMs: 1000})
  const allowing = consent.promptOperations.allowPendingPrompt()
  const boris = signIn('boris@example.com')
  boris.request('PATCH', '/users/me', {aiProcessingEnabled: false})
  await session.get().loginWithEmail(boris.email, password)
  await flushPromises()
  expect(answers).toEqual([['anna', false]])
  await device.clock.advance(1000)
  await allowing
  expect(consent.get()).toMatchObject({prompt: null, saveError: null, choice: null})
  expect(consent.held()).toMatchObject({hasAiConsent: false, isAwaitingAiConsent: false})
  expect(device.plain.values.has(voiceConsentStorageKey(boris.userId))).toBe(false)
})

test('a place that disappears with the prompt lets nobody wait', async () => {
  const consent = createAiConsent({
    keyValueStore: createMemoryStore(),
    clock: {now: () => 0, setTimeout: () => 0, clearTimeout: () => {}},
  })
  const {answers, ask} = listen()
  ask('settings', consent.operations.requestAiConsent({promptTarget: 'settings'}))
  consent.promptOperations.abandonPrompt('root')
  await flushPromises()
  expect(answers).toEqual([])
  consent.promptOperations.abandonPrompt('settings')
  await flushPromises()
  expect(answers).toEqual([['settings', false]])
})
