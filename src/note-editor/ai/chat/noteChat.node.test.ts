import {flushPromises} from '../../../../testing/virtualClock'
import {noteAiCopy} from '../copy'
import {readChatHistory} from './messages'
import {createNoteChat} from './noteChat'

beforeEach(() => void jest.spyOn(console, 'warn').mockImplementation(() => {}))

test.each([
  ['nothing', undefined, [], null],
  [
    'the outer session ID has priority',
    {sessionId: 's', result: {sessionId: 't', messages: [{id: 1, text: 'A'}]}},
    ['assistant A s'],
    's',
  ],
  [
    'a history inside "data"',
    {data: {history: [{role: 'user', text: 'Q'}]}},
    ['user Q note:n'],
    'note:n',
  ],
  ['a "result" that is a list', {result: [{text: 'A'}]}, [], null],
  [
    'invalid and duplicate messages are left out',
    [{id: 'a', role: 'system', content: 'A'}, {id: 'a', content: 'B'}, {content: ' '}, 'C'],
    ['assistant A note:n'],
    'note:n',
  ],
])('a stored conversation: %s', (_situation, reply, expected, sessionId) => {
  const history = readChatHistory(reply, 'n')
  expect(history.messages.map(one => `${one.role} ${one.content} ${one.sessionId}`)).toEqual(
    expected,
  )
  expect(history.sessionId).toBe(sessionId)
})

/** Opens a chat. The test answers its requests. */
function openChat() {
  const requests: {
    call: string
    body: unknown
    key: string | null
    answer: (reply: unknown) => Promise<void>
  }[] = []
  const chat = createNoteChat(
    (path, {method = 'GET', body, headers} = {}) =>
      new Promise((resolve, reject) => {
        const answer = (reply: unknown) => {
          if (reply instanceof Error) reject(reply)
          else resolve(reply)
          return flushPromises()
        }
        requests.push({
          call: `${method} ${path}`,
          body: body && JSON.parse(body as string),
          key: new Headers(headers).get('Idempotency-Key'),
          answer,
        })
      }),
    'n/1',
  )
  void chat.open()
  return {chat, requests, last: () => requests.at(-1)!}
}

test('a question is sent with the session ID of the last answer', async () => {
  const {chat, requests, last} = openChat()
  await last().answer(new Error('unknown path'))
  await last().answer([])
  chat.type(' Why? ')
  void chat.send()
  void chat.send()
  expect(last().body).toEqual({message: 'Why?', language: 'ru', maxContextChunks: 6})
  await last().answer({userMessage: {content: 'Why?'}, aiMessage: {text: 'So'}, sessionId: 's'})
  expect(chat.get()).toMatchObject({
    messages: [
      {role: 'user', content: 'Why?'},
      {role: 'assistant', content: 'So', sessionId: 's'},
    ],
    input: '',
  })
  chat.type('And?')
  void chat.send()
  expect(last().body).toMatchObject({sessionId: 's'})
  expect(requests.map(({call}) => call)).toEqual([
    'GET /notes/n%2F1/chat',
    'GET /notes/n%2F1/chat/history',
    'POST /notes/n%2F1/chat',
    'POST /notes/n%2F1/chat',
  ])
})

test('a failed question stays in the field', async () => {
  const {chat, last} = openChat()
  await last().answer([])
  chat.type('Why?')
  void chat.send()
  await last().answer({userMessage: {content: 'Why?'}})
  const errorText = noteAiCopy.errors.chatMalformed
  expect(chat.get()).toMatchObject({input: 'Why?', messages: [], errorText, isSending: false})
})

test('a retry repeats the idempotency key, and a new question gets a new one', async () => {
  const {chat, requests, last} = openChat()
  await last().answer([])
  const reply = {userMessage: {content: 'Why?'}, aiMessage: {content: 'So'}}
  for (const answer of [new Error('lost'), reply, reply]) {
    chat.type('Why?')
    void chat.send()
    await last().answer(answer)
  }
  const [first, again, later] = requests.slice(1).map(({key}) => key)
  expect(first).toEqual(expect.any(String))
  expect(again).toBe(first)
  expect(later).not.toBe(first)
})

test('an answer that arrives after the chat was closed is ignored', async () => {
  const {chat, requests, last} = openChat()
  await last().answer([])
  chat.type('Why?')
  void chat.send()
  const question = last()
  chat.close()
  void chat.open()
  await question.answer({userMessage: {content: 'Why?'}, aiMessage: {content: 'So'}})
  expect(chat.get()).toMatchObject({messages: [], isLoading: true})
  await requests.at(-1)!.answer([{content: 'Hello'}])
  expect(chat.get()).toMatchObject({messages: [{content: 'Hello'}], isLoading: false})
})
