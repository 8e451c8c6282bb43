import {flushPromises} from '../../../../testing/virtualClock'
import {noteAiCopy} from '../copy'
import {readChatHistory} from './messages'
import {createNoteChat} from './noteChat'

beforeEach(() => void jest.spyOn(console, 'warn').mockImplementation(() => {}))

test.each([
  ['nothing', undefined, [], null],
  [
    'the outer session counts first',
    {sessionId: 's', result: {sessionId: 't', messages: [{id: 1, text: 'A'}]}},
    ['assistant A s'],
    's',
  ],
  [
    'a conversation in its data',
    {data: {history: [{role: 'user', text: 'Q'}]}},
    ['user Q note:n'],
    'note:n',
  ],
  ['a wrapping that is a list', {result: [{text: 'A'}]}, [], null],
  [
    'what can’t be read or comes twice is left out',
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

/** The test answers for the service, request by request. */
function openChat() {
  const asked: {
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
        asked.push({
          call: `${method} ${path}`,
          body: body && JSON.parse(body as string),
          key: new Headers(headers).get('Idempotency-Key'),
          answer,
        })
      }),
    'n/1',
  )
  void chat.open()
  return {chat, asked, last: () => asked.at(-1)!}
}

test('a question goes out with the session that the last answer named', async () => {
  const {chat, asked, last} = openChat()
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
  expect(asked.map(({call}) => call)).toEqual([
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

test('a question without an answer is sent again as the same one, an answered one as another', async () => {
  const {chat, asked, last} = openChat()
  await last().answer([])
  const reply = {userMessage: {content: 'Why?'}, aiMessage: {content: 'So'}}
  for (const answer of [new Error('lost'), reply, reply]) {
    chat.type('Why?')
    void chat.send()
    await last().answer(answer)
  }
  const [first, again, later] = asked.slice(1).map(({key}) => key)
  expect(first).toEqual(expect.any(String))
  expect(again).toBe(first)
  expect(later).not.toBe(first)
})

test('an answer to an earlier opening is dropped', async () => {
  const {chat, asked, last} = openChat()
  await last().answer([])
  chat.type('Why?')
  void chat.send()
  const question = last()
  chat.close()
  void chat.open()
  await question.answer({userMessage: {content: 'Why?'}, aiMessage: {content: 'So'}})
  expect(chat.get()).toMatchObject({messages: [], isLoading: true})
  await asked.at(-1)!.answer([{content: 'Hello'}])
  expect(chat.get()).toMatchObject({messages: [{content: 'Hello'}], isLoading: false})
})
