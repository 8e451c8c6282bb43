import fc from 'fast-check'
import {createVirtualClock, flushPromises} from '../../../testing/virtualClock'
import {textToContent} from '@/data/model/noteContent'
import {createEditorHandle} from './editorHandle'
import type {NoteEditorCommand, NoteEditorMessage} from './messages'
import {createPageHost, type HostedNote} from './pageHost'

const note: HostedNote = {
  noteId: 'n1',
  visible: true,
  isCollaborative: true,
  authSessionVersion: 3,
  userId: 'anna',
}

/** Creates a page host. The test sends the editor page's messages. */
function openPage(changes: Partial<HostedNote> = {}) {
  const clock = createVirtualClock()
  const editor = createEditorHandle()
  const host = createPageHost(editor, clock)
  const commands: NoteEditorCommand[] = []
  const received: string[] = []
  const send = (text: string) => void commands.push(JSON.parse(text))
  const sendMessage = (message: unknown) =>
    host.receive(typeof message === 'string' ? message : JSON.stringify(message), send, {
      onTitle: title => received.push(title),
      onMessage: ({type}: NoteEditorMessage) => received.push(type),
    })
  host.setNote({...note, ...changes})
  host.start()
  const run = (text = '') =>
    sendMessage({type: 'editor-ready', payload: {content: textToContent(text), text}})
  const presence = (change: object = {}) =>
    sendMessage({
      type: 'tandeo-collaboration-presence',
      payload: {noteId: 'n1', authSessionVersion: 3, userIds: ['ben'], ...change},
    })
  const status = (payload: unknown) => sendMessage({type: 'tandeo-collaboration-status', payload})
  return {clock, editor, host, commands, received, sendMessage, run, presence, status}
}

test('the first reported content is the note as loaded', () => {
  const {host, run} = openPage()
  run('Boat')
  expect(host.get()).toMatchObject({text: 'Boat', content: textToContent('Boat')})
})

test('commands sent before the page runs are queued and then sent in order', () => {
  const {editor, commands, run} = openPage()
  editor.handle.setCollaborationTitle('List')
  editor.handle.focus()
  expect(commands).toEqual([])
  run()
  expect(commands.map(({type}) => type)).toEqual(['tandeo-collaboration-set-title', 'focus'])
})

test('the document is read after the user pauses', async () => {
  const {host, clock, commands, sendMessage, run} = openPage()
  run()
  sendMessage({type: 'content-update'})
  await clock.advance(200)
  sendMessage({type: 'content-update'})
  await clock.advance(200)
  expect(commands).toEqual([])
  await clock.advance(20)
  const [reading] = commands as {payload: {requestId: number}}[]
  sendMessage({
    type: 'document-read',
    payload: {...reading!.payload, value: {content: textToContent('New'), text: 'New'}},
  })
  await flushPromises()
  expect(host.get()).toMatchObject({text: 'New', content: textToContent('New')})
})

test('a pending read is rejected when the page is unloaded', async () => {
  const {editor, host, run} = openPage()
  run()
  const reading = editor.handle.readNote()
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
])('present users: %s', (_situation, payload, userIds) => {
  const {host, run, status, presence} = openPage()
  run()
  status('connected')
  presence(payload)
  expect(host.get().presentUserIds).toEqual(userIds)
})

test('no users are shown as present while disconnected', () => {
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

test('collaboration messages from a private note are ignored', () => {
  const {host, received, run, status, sendMessage} = openPage({isCollaborative: false})
  run()
  status('connected')
  sendMessage({type: 'tandeo-collaboration-title', payload: 'Stolen'})
  expect(host.get().collaborationStatus).toBe('idle')
  expect(received).toEqual([])
})

test('the error state is reset when a page runs again', () => {
  const {host, run, sendMessage} = openPage()
  sendMessage({type: 'tandeo-editor-error'})
  expect(host.get().hasFailed).toBe(true)
  run()
  expect(host.get().hasFailed).toBe(false)
})

test.each([['no json'], ['null'], ['"text"'], ['{"payload":1}'], ['[]']])(
  'an invalid message is ignored: %s',
  text => {
    const {host, received, sendMessage, run} = openPage()
    run()
    const before = host.get()
    sendMessage(text)
    expect(host.get()).toBe(before)
    expect(received).toEqual([])
  },
)

test('a change is unread until a read that was sent after it is answered', async () => {
  const {editor, commands, sendMessage, run} = openPage()
  run()
  expect(editor.handle.hasUnreadChanges()).toBe(false)
  const early = editor.handle.readNote()
  sendMessage({type: 'content-update'})
  const late = editor.handle.readNote()
  const answer = (index: number) =>
    sendMessage({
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

test('malformed messages neither throw nor replace the note with invalid content', () => {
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
  const {editor, host, sendMessage, run} = openPage()
  run('Boat')
  fc.assert(
    fc.property(message, sent => {
      sendMessage(sent)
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
