import {buildTaskDraftsFromPayload} from '../../src/note-editor/ai/tasks/drafts'
import {normalizeOrganizeResult} from '../../src/note-editor/ai/organize/organizeResult'
import {createTestService} from '../testing'

const NOON = Date.parse('2026-03-10T12:00:00.000Z')
const TEXT = ['Ремонт кухни', 'Купить краску завтра', 'Какой цвет взять?', 'Стены белые'].join('\n')

function setUp() {
  const anna = createTestService({now: () => NOON})
  anna.request('PUT', '/notes/n', {title: 'Кухня', text: TEXT, updatedAt: null})
  return anna
}

const textsIn = (value: unknown) =>
  [...JSON.stringify(value).matchAll(/"text":"([^"]*)"/g)].map(([, text]) => text)

test('AI features of a note need AI consent', () => {
  const {call} = setUp()
  for (const [path, body] of [
    ['/notes/organize', {noteId: 'n'}],
    ['/notes/research', {noteId: 'n'}],
    ['/tandeo/notes/n/extract-tasks', undefined],
    ['/notes/n/chat', {message: 'Цвет?'}],
  ] as const) {
    expect(call('POST', path, body)).toMatchObject({status: 403})
  }
})

test('an organized note contains every line once, and tasks are extracted from it', () => {
  const {request} = setUp()
  request('PATCH', '/users/me', {aiProcessingEnabled: true})
  const reply = request('POST', '/notes/organize', {noteId: 'n'})
  const {title, content} = normalizeOrganizeResult(reply, 'n', '')
  expect(title).toBe('Кухня')
  expect(textsIn(content)).toEqual([
    'Главное',
    'Ремонт кухни',
    'Стены белые',
    'Что сделать',
    'Купить краску завтра',
    'Вопросы',
    'Какой цвет взять?',
    expect.stringContaining('Пример'),
  ])

  const drafts = buildTaskDraftsFromPayload(request('POST', '/tandeo/notes/n/extract-tasks'), {
    id: 'n',
  })
  expect(drafts).toMatchObject([
    {title: 'Купить краску завтра', scheduledAt: expect.stringContaining('2026-03-1')},
  ])
})

test('questions are answered from the note, and the conversation is stored', () => {
  const anna = setUp()
  anna.request('PATCH', '/users/me', {aiProcessingEnabled: true})
  const answered = anna.request('POST', '/notes/n/chat', {message: 'Какие стены?'})
  expect(answered).toMatchObject({aiMessage: {content: expect.stringContaining('Стены белые')}})
  expect(anna.request('GET', '/notes/n/chat')).toMatchObject({
    messages: [{role: 'user', content: 'Какие стены?'}, {role: 'assistant'}],
  })
})
