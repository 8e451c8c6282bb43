import {createStoreWorld} from '../../../testing/dataStore'

const request = {requestId: 'r1', text: 'What now?', scope: {type: 'all'}} as const

/** A device connected to the real service, which shares its virtual clock. */
async function start() {
  const world = createStoreWorld()
  world.request('PATCH', '/users/me', {aiProcessingEnabled: true})
  const device = world.addDevice()
  Object.assign(device.facts, {hasAiConsent: true, requestAiConsent: async () => true})
  await device.start()
  const pass = async (ms: number) => {
    for (let passed = 0; passed < ms; passed += 200) {
      await world.clock.advance(200)
      world.service.tick()
    }
    await world.clock.advance(0)
  }
  await pass(1000)
  const threadOf = (sessionId: string | undefined) => device.data.aiState.chatsBySession[sessionId!]
  return {world, device, pass, threadOf}
}

test('an answer interrupted by a lost connection is completed, without duplicates', async () => {
  const {device, pass, threadOf} = await start()
  const {sessionId} = await device.data.sendAiChat(request)
  await pass(1200)
  const begun = threadOf(sessionId)!
  expect(begun).toMatchObject({generating: true, messages: [{role: 'user'}, {role: 'assistant'}]})
  device.setOnline(false)
  await pass(1000)
  device.setOnline(true)
  await pass(30_000)
  const {messages, generating, error} = threadOf(sessionId)!
  expect({generating, error}).toEqual({generating: false, error: null})
  expect(messages.map(({role}) => role)).toEqual(['user', 'assistant'])
  expect(messages[1]!.content.length).toBeGreaterThan(begun.messages[1]!.content.length)

  await device.data.loadAiChatMessages(sessionId!)
  expect(threadOf(sessionId)!.messages).toMatchObject(
    messages.map(({id, content}) => ({id, content})),
  )
})

test('retrying a message whose acknowledgement was lost creates no duplicate', async () => {
  const {world, device, pass, threadOf} = await start()
  world.control.interceptEmits({event: 'ai:chat:send', isWithheld: true})
  const lost = expect(device.data.sendAiChat(request)).rejects.toThrow()
  await pass(13_000)
  await lost
  const {sessionId} = await device.data.sendAiChat(request)
  await pass(8000)
  expect(threadOf(sessionId)!.messages.map(({role}) => role)).toEqual(['user', 'assistant'])
  expect(device.data.aiState.sessions).toHaveLength(1)

  await device.data.deleteAiChat(sessionId!)
  expect(device.data.aiState).toMatchObject({chatsBySession: {}, sessions: []})
  expect(await device.data.loadAiChatSessions()).toEqual({items: [], nextCursor: null})
})
