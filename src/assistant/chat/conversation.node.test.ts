import type {AiChatSendRequest, AiChatSession} from '@/data/model/aiTypes'
import type {Workspace} from '@/data/types'
import {i18n} from '@/i18n/i18n'
import {chatScopeIdFromSession, getScopeLabel, toChatScope} from './chatScope'
import {createConversation} from './conversation'

beforeAll(() => i18n.setLanguage('en'))

const home = {id: 'home', name: 'Home'} as Workspace

function start(sessions: AiChatSession[] = []) {
  const sent: AiChatSendRequest[] = []
  const loaded: string[] = []
  let answer: {resolve: (sessionId?: string) => void; reject: () => void} | null = null
  const options: Parameters<typeof createConversation>[0] = {
    sendAiChat: request => {
      sent.push(request)
      return new Promise((resolve, reject) => {
        answer = {
          resolve: sessionId => resolve({ok: true, sessionId}),
          reject: () => reject(new Error('No connection')),
        }
      })
    },
    // The store removes the messages first, which makes the open chat reload them.
    deleteAiChat: async () => conversation.reloadMessages(),
    loadAiChatMessages: async sessionId => void loaded.push(sessionId),
    getCurrentId: id => id,
    workspaces: [home],
    sessions,
    newRequestId: () => `r${sent.length}`,
  }
  const conversation = createConversation(options)
  const send = async (text: string, isReceived: boolean, sessionId?: string) => {
    conversation.setDraft(text)
    const sending = conversation.sendChat()
    if (isReceived) answer!.resolve(sessionId)
    else answer!.reject()
    await sending
  }
  return {
    conversation,
    options,
    sent,
    loaded,
    send,
    answerWith: (id: string) => answer!.resolve(id),
  }
}

test('a repeated message is sent with the same request ID, any other with a new one', async () => {
  const {conversation, sent, send} = start()
  await send(' What now? ', false)
  expect(conversation.get()).toMatchObject({
    draft: ' What now? ',
    error: 'Could not send the message',
    isSending: false,
  })
  await send('What now?', false)
  await send('What now!', false)
  conversation.pickScope('workspace:home')
  await send('What now!', false)
  expect(sent.map(({requestId}) => requestId)).toEqual(['r0', 'r0', 'r2', 'r3'])
  expect(sent.at(-1)).toMatchObject({
    text: 'What now!',
    sessionId: null,
    scope: {type: 'workspace', workspaceId: 'home', workspaceName: 'Home'},
  })
})

test('the chat’s scope follows its project when the service gives the project a new ID', () => {
  const {conversation, options} = start()
  conversation.discussProject('home')
  conversation.setOptions({...options, getCurrentId: () => 'its own'})
  expect(conversation.get().scopeId).toBe('workspace:its own')
})

test('sending removes only the sent text from the draft', async () => {
  const {conversation, sent, answerWith} = start()
  conversation.setDraft('What now?')
  const sending = conversation.sendChat()
  void conversation.sendChat()
  conversation.setDraft('What now? And tomorrow')
  answerWith('s1')
  await sending
  expect(sent).toHaveLength(1)
  expect(conversation.get()).toMatchObject({draft: 'And tomorrow', sessionId: 's1'})
})

test('a blank draft isn’t sent', async () => {
  const {conversation, sent} = start()
  conversation.setDraft('  \n')
  await conversation.sendChat()
  expect(sent).toEqual([])
})

test('the chat reopens the last conversation, or else the newest one', () => {
  const newest = {id: 'new', scope: {type: 'workspace', workspaceId: 'home'}} as AiChatSession
  const {conversation, loaded} = start([newest, {id: 'old'}])
  conversation.reopen()
  expect(conversation.get()).toMatchObject({
    isOpen: true,
    sessionId: 'new',
    scopeId: 'workspace:home',
  })
  conversation.openSession({id: 'old'})
  conversation.close()
  conversation.reopen()
  expect(conversation.get()).toMatchObject({sessionId: 'old', scopeId: 'workspace:home'})
  expect(loaded).toEqual(['new', 'old', 'old'])
})

test('deleting the open conversation starts an empty one and doesn’t reload the deleted messages', async () => {
  const {conversation, loaded} = start()
  conversation.openSession({id: 's'})
  conversation.setDraft('Half a sentence')
  await conversation.deleteSession('other')
  expect(conversation.get()).toMatchObject({sessionId: 's', draft: 'Half a sentence'})
  loaded.length = 0
  await conversation.deleteActive()
  expect(conversation.get()).toMatchObject({sessionId: null, draft: ''})
  expect(loaded).toEqual([])
})

test('starting a new conversation keeps the draft', () => {
  const {conversation} = start()
  conversation.openSession({id: 's'})
  conversation.setDraft('What now?')
  conversation.startNew()
  expect(conversation.get()).toMatchObject({sessionId: null, draft: 'What now?'})
  conversation.discussProject('home')
  expect(conversation.get()).toMatchObject({scopeId: 'workspace:home', draft: 'What now?'})
})

test('discussing a project that no longer exists uses the scope of all work', () => {
  const {conversation} = start()
  conversation.discussProject('home')
  expect(conversation.get()).toMatchObject({scopeId: 'workspace:home', isOpen: true})
  conversation.discussProject('gone')
  expect(conversation.get().scopeId).toBe('all')
})

test.each([
  [{scope: {type: 'workspace', workspaceId: 'home'}}, 'workspace:home'],
  [{scope: {type: 'all'}, context: {type: 'workspace', workspaceId: 'home'}}, 'all'],
  [{context: {type: 'workspace', workspaceId: 'home'}}, 'workspace:home'],
  [{}, null],
] as const)('a session with %j has the scope %s', (fields, scopeId) => {
  expect(chatScopeIdFromSession({id: 's', ...fields})).toBe(scopeId)
})

test('the label of a scope is the name of its project, if that exists', () => {
  const labels = ['all', 'workspace:home', 'workspace:gone'].map(id =>
    getScopeLabel(toChatScope(id, [home])),
  )
  expect(labels).toEqual(['All work', 'Home', 'Workspace'])
})
