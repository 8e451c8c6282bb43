import {textToContent} from '@/data/model/noteContent'
import {flushPromises} from '../../../testing/virtualClock'
import {createCollaborationJoin, type CollaborationJoinCallbacks} from './collaborationJoin'

const listWith = (text: string) => ({title: 'List', text, content: textToContent(text)})

/** Creates the join of a private note that has just been shared. */
function shareNote(
  override: Partial<CollaborationJoinCallbacks> = {},
  stored = new Map<string, string>(),
) {
  const log: string[] = []
  const collaborationJoin = createCollaborationJoin(
    {noteId: 'n1', userId: 'anna'},
    {
      storage: {
        getItem: async key => stored.get(key) ?? null,
        setItem: async (key, value) => void stored.set(key, value),
        removeItem: async key => void stored.delete(key),
      },
      readNote: async () => listWith('Boat, new'),
      isChanged: () => true,
      onRead: ({text}) => void log.push(`begins with ${text}`),
      onJoin: () => void log.push('shared'),
      ...override,
    },
  )
  return {collaborationJoin, log, stored}
}

test('local edits are saved as a copy before joining, and offered again later', async () => {
  const {collaborationJoin, log, stored} = shareNote()
  await collaborationJoin.prepare()
  expect(collaborationJoin.get()).toMatchObject({
    joinState: 'ready',
    copy: {title: 'List', text: 'Boat, new'},
  })
  expect([...stored.keys()]).toEqual(['tandeo.note-collaboration-copy.anna.n1'])
  collaborationJoin.join()
  expect(log).toEqual(['begins with Boat, new', 'shared'])

  const later = shareNote({}, stored)
  await later.collaborationJoin.load()
  expect(later.collaborationJoin.get().copy?.text).toBe('Boat, new')
})

test('without local edits, the note joins without a question', async () => {
  const {collaborationJoin, log, stored} = shareNote({isChanged: () => false})
  await collaborationJoin.prepare()
  expect(log.at(-1)).toBe('shared')
  expect(collaborationJoin.get()).toEqual({joinState: 'idle', copy: null})
  expect(stored.size).toBe(0)
})

test('if the page doesn’t answer, joining fails until the user retries', async () => {
  const warn = jest.spyOn(console, 'warn').mockImplementation(() => {})
  let isUnresponsive = true
  const {collaborationJoin} = shareNote({
    async readNote() {
      if (isUnresponsive) throw new Error('Editor snapshot timeout')
      return listWith('Boat')
    },
  })
  await collaborationJoin.prepare()
  expect(collaborationJoin.get().joinState).toBe('error')
  isUnresponsive = false
  await collaborationJoin.retry()
  expect(collaborationJoin.get().joinState).toBe('ready')
  warn.mockRestore()
})

test('a preparation that finishes after the note was closed is ignored', async () => {
  let answer = () => {}
  const {collaborationJoin, log} = shareNote({
    readNote: () =>
      new Promise(resolve => {
        answer = () => resolve(listWith('Late'))
      }),
  })
  void collaborationJoin.prepare()
  collaborationJoin.cancel()
  answer()
  await flushPromises()
  expect(log).toEqual([])
  expect(collaborationJoin.get().copy).toBeNull()
})

test('after access was lost, the copy becomes a new note, only once', async () => {
  const {collaborationJoin, stored} = shareNote()
  const created: unknown[] = []
  const createNoteFromCopy = async (copy: object) => created.push(copy)
  await collaborationJoin.saveCopy(listWith('Boat'))
  await collaborationJoin.moveCopyToNewNote(createNoteFromCopy)
  await collaborationJoin.moveCopyToNewNote(createNoteFromCopy)
  expect(created).toMatchObject([{title: 'List', text: 'Boat'}])
  expect(stored.size).toBe(0)
})

test('an invalid stored copy is ignored', async () => {
  const {collaborationJoin} = shareNote(
    {},
    new Map([['tandeo.note-collaboration-copy.anna.n1', '{"title":1}']]),
  )
  await collaborationJoin.load()
  expect(collaborationJoin.get().copy).toBeNull()
})
