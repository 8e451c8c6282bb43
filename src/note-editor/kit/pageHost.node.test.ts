import fc from 'fast-check'
import {createVirtualClock, flushPromises} from '../../../testing/virtualClock'
import {textToContent} from '@/data/model/noteContent'
import {createEditorHandle} from './editorHandle'
import type {NoteEditorCommand, NoteEditorMessage} from './messages'
import {createPageHost, type PageFacts} from './pageHost'

const note: PageFacts = {
  noteId: 'n1',
  visible: true,
  isCollaborative: true,
  authSessionVersion: 3,
  userId: 'anna',
}

/** The sheet's side, with the test in the page's place. */
function openPage(facts: Partial<PageFacts> = {}) {
  const clock = createVirtualClock()
  const editor = createEditorHandle()
  const host = createPageHost(editor, clock)
  const commands: NoteEditorCommand[] = []
  const heard: string[] = []
  const send = (text: string) => void commands.push(JSON.parse(text))
  const say = (message: unknown) =>
    host.receive(typeof message === 'string' ? message : JSON.stringify(message), send, {
      onTitle: title => heard.push(title),
      onMessage: ({type}: NoteEditorMessage) => heard.push(type),
    })
  host.setNote({...note, ...facts})
  host.start()
  const run = (text = '') =>
    say({type: 'editor-ready', payload: {content: textToContent(text), text}})
  const presence = (change: object = {}) =>
    say({
      type: 'tandeo-collaboration-presence',
      payload: {noteId: 'n1', authSessionVersion: 3, userIds: ['ben'], ...change},
    })
  const status = (payload: unknown) => say({type: 'tandeo-collaboration-status', payload})
  return {clock, editor, host, commands, heard, say, run, presence, status}
}

test('the first report is the note as it was loaded, before anything could be typed', () => {
  const {host, run} = openPage()
  run('Boat')
  expect(host.get()).toMatchObject({text: 'Boat', content: textToContent('Boat')})
})

test('what the editor is told before its page runs reaches it then, in order', () => {
  const {editor, commands, run} = openPage()
  editor.handle.setCollaborationTitle('List')
  editor.handle.focus()
  expect(commands).toEqual([])
  run()
  expect(commands.map(({type}) => type)).toEqual(['tandeo-collaboration-set-title', 'focus'])
})

test('the document is read once the user pauses', async () => {
  const {host, clock, commands, say, run} = openPage()
  run()
  say({type: 'content-update'})
  await clock.advance(200)
  say({type: 'content-update'})
  await clock.advance(200)
  expect(commands).toEqual([])
  await clock.advance(20)
  const [reading] = commands as {payload: {requestId: number}}[]
  say({
    type: 'document-read',
    payload: {...reading!.payload, value: {content: textToContent('New'), text: 'New'}},
  })
  await flushPromises()
  expect(host.get()).toMatchObject({text: 'New', content: textToContent('New')})
})

test('who waits for a page that has gone learns so', async () => {
  const {editor, host, run} = openPage()
  run()
  const reading = editor.handle.getJSON()
  host.end()
  await expect(reading).rejects.toThrow('gone')
})

test.each([
  ['others, each once', {userIds: ['eva', 'anna', 'ben', 'ben']}, ['ben', 'eva']],
  ['nobody else', {userIds: ['anna']}, []],
  ['another note', {noteId: 'n2'}, []],
  ['an earlier session', {authSessionVersion: 2}, []],
  ['an empty id', {userIds: ['ben', '']}, []],
  ['no list', {userIds: 'ben'}, []],
])('who is there: %s', (_situation, payload, userIds) => {
  const {host, run, status, presence} = openPage()
  run()
  status('connected')
  presence(payload)
  expect(host.get().presentUserIds).toEqual(userIds)
})

test('nobody is shown as there without a connection', () => {
  const {host, run, status, presence} = openPage()
  run()
  presence()
  expect(host.get().presentUserIds).toEqual([])
  status('connected')
  presence()
  expect(host.get().presentUserIds).toEqual(['ben'])
  status('rubbish')
  expect(host.get().collaborationStatus).toBe('connected')
  status('disconnected')
  presence()
  expect(host.get()).toMatchObject({collaborationStatus: 'disconnected', presentUserIds: []})
})

test('a page of the user’s own says nothing of others', () => {
  const {host, heard, run, status, say} = openPage({isCollaborative: false})
  run()
  status('connected')
  say({type: 'tandeo-collaboration-title', payload: 'Stolen'})
  expect(host.get().collaborationStatus).toBe('idle')
  expect(heard).toEqual([])
})

test('an error of the page shows until a page runs again', () => {
  const {host, run, say} = openPage()
  say({type: 'tandeo-editor-error'})
  expect(host.get().hasFailed).toBe(true)
  run()
  expect(host.get().hasFailed).toBe(false)
})

test.each([['no json'], ['null'], ['"text"'], ['{"payload":1}'], ['[]']])(
  'a message that is none changes nothing: %s',
  text => {
    const {host, heard, say, run} = openPage()
    run()
    const before = host.get()
    say(text)
    expect(host.get()).toBe(before)
    expect(heard).toEqual([])
  },
)

test('it is known whether the page has something that nobody has read yet', async () => {
  const {editor, commands, say, run} = openPage()
  run()
  expect(editor.handle.hasUnreadChanges()).toBe(false)
  const early = editor.handle.getText()
  say({type: 'content-update'})
  const late = editor.handle.getText()
  const answer = (index: number) =>
    say({
      type: 'document-read',
      payload: {requestId: (commands[index]!.payload as {requestId: number}).requestId, value: ''},
    })
  answer(0)
  await early
  expect(editor.handle.hasUnreadChanges()).toBe(true)
  answer(1)
  await late
  expect(editor.handle.hasUnreadChanges()).toBe(false)
})

test('no message, however malformed, breaks the sheet or makes it show what is no note', () => {
  const types = [
    'editor-ready',
    'stateUpdate',
    'document-read',
    'content-update',
    'tandeo-editor-error',
    'tandeo-collaboration-status',
    'tandeo-collaboration-presence',
    'tandeo-collaboration-title',
  ]
  const message = fc.oneof(
    fc.string(),
    fc.json(),
    fc.record({type: fc.constantFrom(...types), payload: fc.jsonValue()}, {requiredKeys: ['type']}),
    fc.record({
      type: fc.constantFrom(...types),
      payload: fc.dictionary(
        fc.constantFrom('starts', 'text', 'content', 'requestId', 'value', 'userIds', 'hasFailed'),
        fc.jsonValue(),
      ),
    }),
  )
  const {editor, host, say, run} = openPage()
  run('Boat')
  fc.assert(
    fc.property(message, sent => {
      say(sent)
      const {starts, hasFailed, text, content, presentUserIds} = host.get()
      expect([typeof starts, typeof hasFailed, typeof text]).toEqual([
        'number',
        'boolean',
        'string',
      ])
      expect(content).toMatchObject({type: 'doc'})
      expect(presentUserIds.every(id => typeof id === 'string')).toBe(true)
      expect(editor.handle.getState().selection).toEqual({
        from: expect.any(Number),
        to: expect.any(Number),
      })
    }),
    {numRuns: 10_000},
  )
})
