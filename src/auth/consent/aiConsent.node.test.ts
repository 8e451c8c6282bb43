import {createTestService} from '../../../service/testing'
import {createMemoryStore, createSessionDevice} from '../../../testing/sessionDevice'
import {flushPromises} from '../../../testing/virtualClock'
import {createAiConsent, readConsent, voiceConsentStorageKey} from './aiConsent'

const CONSENT_REQUEST = {method: 'PATCH', path: '/users/me'}

async function signedIn() {
  const world = createTestService()
  const device = createSessionDevice(world.service)
  const session = await device.start()
  await session.get().loginWithEmail(world.email, world.password)
  await flushPromises()

  /** Creates the consent state as after an app start, from what is stored on the device. */
  const start = async () => {
    const consent = createAiConsent({keyValueStore: device.plain, clock: device.clock})
    consent.setAccount(session.get())
    session.subscribe(() => consent.setAccount(session.get()))
    await flushPromises()
    return {
      ...consent,
      getConsent: () => readConsent(consent.get(), session.get()),
      /** The sheet reports this when it has closed. */
      closeSheet: () => consent.promptOperations.finishPromptDismissal(),
    }
  }
  const sentChoices = () => world.control.requests(CONSENT_REQUEST).map(({body}) => body)
  const setConsent = async (aiProcessingEnabled: boolean | null) => {
    await session.get().apiFetch('/users/me', {
      method: 'PATCH',
      body: JSON.stringify({aiProcessingEnabled}),
    })
    await session.get().refreshUser()
    world.control.forgetRequests()
  }
  return {...world, device, session, start, sentChoices, setConsent}
}

/** Records the answers in the order in which they arrive. */
function recordAnswers() {
  const answers: [string, boolean][] = []
  return {
    answers,
    ask: (name: string, request: Promise<boolean>) =>
      void request.then(answer => answers.push([name, answer])),
  }
}

test('a choice whose request times out can be made again', async () => {
  const {start, control, device, setConsent} = await signedIn()
  await setConsent(true)
  const {operations, getConsent} = await start()
  control.intercept({...CONSENT_REQUEST, loses: 'request', delayMs: 1e9, times: 2})
  const revoked = operations.revokeAiConsent()
  void revoked.catch(() => {})
  await device.clock.advance(121_000)
  await expect(revoked).rejects.toThrow()
  expect(getConsent()).toMatchObject({hasAiConsent: true, isAiConsentSaving: false})
  await operations.revokeAiConsent()
  expect(getConsent().hasAiConsent).toBe(false)
})

test('simultaneous requests share one prompt and continue after its sheet has closed', async () => {
  const {start, sentChoices, setConsent} = await signedIn()
  await setConsent(false)
  const {operations, promptOperations, get, getConsent, closeSheet} = await start()
  const {answers, ask} = recordAnswers()
  ask('plan', operations.requestAiConsent({dataLabel: 'плана'}))
  ask('voice', operations.requestVoiceConsent())
  const {prompt} = get()
  await promptOperations.allowPendingPrompt()
  ask('late', operations.requestAiConsent())
  await flushPromises()
  expect(getConsent()).toMatchObject({hasAiConsent: true, hasVoiceConsent: false})
  expect(answers).toEqual([])
  closeSheet()
  await flushPromises()
  expect(answers).toEqual([
    ['plan', true],
    ['voice', true],
    ['late', true],
  ])
  expect(prompt?.request).toEqual({dataLabel: 'плана'})
  expect(sentChoices()).toEqual([{aiProcessingEnabled: true}])

  ask('next', operations.requestAiConsent())
  await flushPromises()
  expect(answers.at(-1)).toEqual(['next', true])
  expect(get().prompt).toBeNull()
})

test('a choice that could not be saved keeps the prompt open with an error', async () => {
  const {control, start, setConsent} = await signedIn()
  await setConsent(null)
  const {operations, promptOperations, get, getConsent, closeSheet} = await start()
  expect(getConsent().isAwaitingAiConsent).toBe(true)
  const {answers, ask} = recordAnswers()
  ask('plan', operations.requestAiConsent())
  control.intercept({
    ...CONSENT_REQUEST,
    status: 500,
    body: {message: 'Out of order', code: 'LATER'},
  })
  await promptOperations.allowPendingPrompt()
  closeSheet()
  expect(get()).toMatchObject({prompt: {decision: null}, saveError: 'Out of order'})
  await promptOperations.allowPendingPrompt()
  closeSheet()
  await flushPromises()
  expect(answers).toEqual([['plan', true]])
})

test('allowing voice gives both consents, stored on the device until the version changes', async () => {
  const {device, start, sentChoices, setConsent, session} = await signedIn()
  await setConsent(false)
  let consent = await start()
  void consent.operations.requestVoiceConsent()
  await consent.promptOperations.allowPendingPrompt()
  consent.closeSheet()
  expect(sentChoices()).toEqual([{aiProcessingEnabled: true}])
  await session.get().refreshUser()

  consent = await start()
  expect(consent.getConsent().hasVoiceConsent).toBe(true)
  const key = voiceConsentStorageKey(session.get().user!.id)
  for (const text of ['{"version":"2025-01-voice-1"}', '{}', 'null', 'no JSON']) {
    device.plain.values.set(key, text)
    expect((await start()).getConsent().hasVoiceConsent).toBe(false)
  }
})

test('declining sends nothing; only for voice it is explained', async () => {
  const {start, sentChoices, setConsent} = await signedIn()
  await setConsent(false)
  const {operations, promptOperations, get, closeSheet} = await start()
  const {answers, ask} = recordAnswers()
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
  expect(sentChoices()).toEqual([])
})

test('a prompt closed while its choice is being saved doesn’t answer the next one', async () => {
  const {control, device, start, setConsent} = await signedIn()
  await setConsent(true)
  const {operations, promptOperations, get, getConsent, closeSheet} = await start()
  operations.markAiConsentMissing()
  const {answers, ask} = recordAnswers()
  ask('first', operations.requestAiConsent())
  control.intercept({...CONSENT_REQUEST, delayMs: 1000})
  const allowing = promptOperations.allowPendingPrompt()
  promptOperations.declinePendingPrompt()
  closeSheet()
  ask('second', operations.requestVoiceConsent())
  await device.clock.advance(1000)
  await allowing
  expect(answers).toEqual([['first', false]])
  expect(getConsent().hasAiConsent).toBe(true)
  expect(get().prompt?.decision).toBeNull()
})

test('revoking AI consent, here or by a refusal of the service, removes the voice consent too', async () => {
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
    expect(consent.getConsent()).toMatchObject({
      hasAiConsent: false,
      hasVoiceConsent: false,
      isAwaitingAiConsent: false,
    })
    await flushPromises()
    expect(device.plain.values.has(key)).toBe(false)
  }
})

test.each([
  ['revoked', false, 'revokeAiConsent'],
  ['rejected by the service', false, 'markAiConsentMissing'],
  ['allowed', true, 'chooseOnboardingAiConsent'],
] as const)(
  'a consent that was %s is restored offline at the next start',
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

test('signing in to another account declines pending requests and ignores the old choice', async () => {
  const {control, device, session, signIn, password, start, setConsent} = await signedIn()
  await setConsent(null)
  const consent = await start()
  const {answers, ask} = recordAnswers()
  ask('anna', consent.operations.requestVoiceConsent())
  control.intercept({...CONSENT_REQUEST, delayMs: 1000})
  const allowing = consent.promptOperations.allowPendingPrompt()
  const boris = signIn('boris@example.com')
  boris.request('PATCH', '/users/me', {aiProcessingEnabled: false})
  await session.get().loginWithEmail(boris.email, password)
  await flushPromises()
  expect(answers).toEqual([['anna', false]])
  await device.clock.advance(1000)
  await allowing
  expect(consent.get()).toMatchObject({prompt: null, saveError: null, choice: null})
  expect(consent.getConsent()).toMatchObject({hasAiConsent: false, isAwaitingAiConsent: false})
  expect(device.plain.values.has(voiceConsentStorageKey(boris.userId))).toBe(false)
})

test('a request is declined when the host of its prompt unmounts', async () => {
  const consent = createAiConsent({
    keyValueStore: createMemoryStore(),
    clock: {now: () => 0, setTimeout: () => 0, clearTimeout: () => {}},
  })
  const {answers, ask} = recordAnswers()
  ask('settings', consent.operations.requestAiConsent({promptTarget: 'settings'}))
  consent.promptOperations.abandonPrompt('root')
  await flushPromises()
  expect(answers).toEqual([])
  consent.promptOperations.abandonPrompt('settings')
  await flushPromises()
  expect(answers).toEqual([['settings', false]])
})
