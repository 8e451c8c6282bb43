import {textToContent} from '@/data/model/noteContent'
import {flushPromises} from '../../../testing/virtualClock'
import {createCollaborationJoin, type HandOverNeeds} from './collaborationJoin'

/** A note that its user writes in alone, and that has just been shared. */
function shareNote(needs: Partial<HandOverNeeds> = {}, stored = new Map<string, string>()) {
  const log: string[] = []
  const handOver = createCollaborationJoin(
    {noteId: 'n1', userId: 'anna'},
    {
      storage: {
        getItem: async key => stored.get(key) ?? null,
        setItem: async (key, value) => void stored.set(key, value),
        removeItem: async key => void stored.delete(key),
      },
      readPage: async () => ({content: textToContent('Boat, new'), text: 'Boat, new'}),
      getTitle: () => 'List',
      isChanged: () => true,
      onRead: ({text}) => void log.push(`begins with ${text}`),
      onJoin: () => void log.push('shared'),
      ...needs,
    },
  )
  return {handOver, log, stored}
}

test('typing is kept as a copy before the user connects, and offered again later', async () => {
  const {handOver, log, stored} = shareNote()
  await handOver.prepare()
  expect(handOver.get()).toMatchObject({
    joinState: 'ready',
    copy: {title: 'List', text: 'Boat, new'},
  })
  expect([...stored.keys()]).toEqual(['tandeo.note-collaboration-copy.anna.n1'])
  handOver.join()
  expect(log).toEqual(['begins with Boat, new', 'shared'])

  const later = shareNote({}, stored)
  await later.handOver.load()
  expect(later.handOver.get().copy?.text).toBe('Boat, new')
})

test('where nothing was typed, the note goes over without a question', async () => {
  const {handOver, log, stored} = shareNote({isChanged: () => false})
  await handOver.prepare()
  expect(log.at(-1)).toBe('shared')
  expect(handOver.get()).toEqual({joinState: 'idle', copy: null})
  expect(stored.size).toBe(0)
})

test('a page that doesn’t answer stops it until the user tries again', async () => {
  const warn = jest.spyOn(console, 'warn').mockImplementation(() => {})
  let isDead = true
  const {handOver} = shareNote({
    async readPage() {
      if (isDead) throw new Error('Editor snapshot timeout')
      return {content: textToContent('Boat'), text: 'Boat'}
    },
  })
  await handOver.prepare()
  expect(handOver.get().joinState).toBe('error')
  isDead = false
  await handOver.retry()
  expect(handOver.get().joinState).toBe('ready')
  warn.mockRestore()
})

test('what a preparation brings after the note was closed changes nothing', async () => {
  let answer = () => {}
  const {handOver, log} = shareNote({
    readPage: () =>
      new Promise(resolve => {
        answer = () => resolve({content: textToContent('Late'), text: 'Late'})
      }),
  })
  void handOver.prepare()
  handOver.cancel()
  answer()
  await flushPromises()
  expect(log).toEqual([])
  expect(handOver.get().copy).toBeNull()
})

test('whoever lost the note finds the copy as a note of its own, once', async () => {
  const {handOver, stored} = shareNote()
  const created: unknown[] = []
  const createNote = async (note: object) => created.push(note)
  await handOver.saveCopy({title: 'List', content: textToContent('Boat'), text: 'Boat'})
  await handOver.createNoteFromCopy(createNote)
  await handOver.createNoteFromCopy(createNote)
  expect(created).toMatchObject([{title: expect.stringMatching(/^List · /), text: 'Boat'}])
  expect(stored.size).toBe(0)
})

test('a copy that nobody can read is passed over', async () => {
  const {handOver} = shareNote(
    {},
    new Map([['tandeo.note-collaboration-copy.anna.n1', '{"title":1}']]),
  )
  await handOver.load()
  expect(handOver.get().copy).toBeNull()
})
