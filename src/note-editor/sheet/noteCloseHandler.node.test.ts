import {textToContent} from '@/data/model/noteContent'
import type {Note} from '@/data/types'
import {i18n} from '@/i18n/i18n'
import {createVirtualClock} from '../../../testing/virtualClock'
import {createDraftNote} from '../draftNote'
import type {EditorHandle} from '../kit/types'
import {type ClosingNeeds, createNoteCloseHandler} from './noteCloseHandler'
import {createNoteAutosaver} from './noteAutosaver'

beforeAll(() => i18n.setLanguage('en'))

const savedNote = (fields: Partial<Note> = {}): Note => ({
  id: 'n1',
  title: 'Boat',
  text: 'Two sails',
  content: textToContent('Two sails'),
  ...fields,
})

interface Situation {
  note?: Note
  /** What stands in the page; null for one that is dead. */
  page?: string | null
  hasShown?: boolean
  answer?: boolean
  refuses?: boolean
  canEdit?: boolean
}

function open(
  {note = savedNote(), page = note.text, hasShown = true, ...facts}: Situation,
  override: Partial<ClosingNeeds> = {},
) {
  const {answer = true, refuses = false, canEdit = true} = facts
  const log: string[] = []
  const clock = createVirtualClock()
  const refuse = () => {
    if (refuses) throw new Error('refused')
  }
  const writer = createNoteAutosaver(note, {
    clock,
    canEdit: () => canEdit,
    isShared: () => false,
    getStored: () => undefined,
    async updateNote(change) {
      refuse()
      log.push(`save: ${change.title}, ${change.text}`)
      return {...note, ...change}
    },
    onNoteUpdated: () => {},
    onForbidden: () => {},
    persistUnsaved: () => {},
  })
  const read = async <Value>(value: Value) => {
    if (page === null) throw new Error('The editor has gone')
    return value
  }
  writer.connect({
    hasUnreadChanges: () => false,
    getJSON: () => read(textToContent(page)),
    getText: () => read(page),
    setContent: () => {},
  } as unknown as EditorHandle)
  if (hasShown) writer.handlePageReport(note.content, note.text)
  const closing = createNoteCloseHandler({
    writer,
    canEdit: () => canEdit,
    canDelete: () => !writer.isDraft,
    mustKeepCopy: () => false,
    keepCopy: async ({text}) => void log.push(`copy: ${text}`),
    rescueCopy: async () => {},
    waitForRecording: async () => {},
    getUnfinished: () => null,
    async ask({title}) {
      log.push(title)
      return answer
    },
    focusText: () => void log.push('cursor in the text'),
    showMessage: title => void log.push(title),
    dismiss: async () => void log.push('gone'),
    async createNote(input) {
      refuse()
      log.push(`create: ${input.text}`)
      return savedNote(input)
    },
    workspaceId: () => null,
    async deleteNote() {
      refuse()
      log.push('delete')
    },
    onClose: () => void log.push('closed'),
    onDeleted: () => void log.push('deleted'),
    ...override,
  })
  return {log, writer, closing}
}

const emptyNote = savedNote({title: ''})
const warn = jest.spyOn(console, 'warn').mockImplementation(() => {})
afterAll(() => warn.mockRestore())

test.each<[string, Situation, string[]]>([
  ['an untouched note', {}, ['gone', 'closed']],
  ['typed words', {page: 'Three'}, ['save: Boat, Three', 'gone', 'closed']],
  ['a dead page', {page: null}, ['gone', 'closed']],
  ['a note that one may only read', {page: 'Three', canEdit: false}, ['gone', 'closed']],
  ['an untouched draft', {note: createDraftNote()}, ['gone', 'closed']],
  [
    'a draft, discarded',
    {note: createDraftNote(), page: 'A'},
    ['Delete the draft?', 'gone', 'closed'],
  ],
  [
    'a draft, kept',
    {note: createDraftNote(), page: 'A', answer: false},
    ['Delete the draft?', 'cursor in the text'],
  ],
  [
    'an emptied note',
    {note: emptyNote, page: ''},
    ['Delete the empty note?', 'delete', 'gone', 'deleted'],
  ],
  [
    'an emptied note, kept',
    {note: emptyNote, page: '', answer: false},
    ['Delete the empty note?', 'cursor in the text'],
  ],
  [
    'an emptied note that is refused',
    {note: emptyNote, page: '', refuses: true},
    ['Delete the empty note?', 'Could not delete'],
  ],
])('closing %s', async (_situation, situation, expected) => {
  const {log, closing} = open(situation)
  await closing.close()
  expect(log).toEqual(expected)
})

test.each([
  ['a recording that is kept', 'recording', false, ['Delete the recording?']],
  ['a recording that is given up', 'recording', true, ['Delete the recording?', 'gone', 'closed']],
  ['a file that is still being sent', 'file', false, ['Close without the file?']],
] as const)('closing beside %s', async (_situation, unfinished, answer, expected) => {
  const {log, closing} = open({answer}, {getUnfinished: () => unfinished})
  await closing.close()
  expect(log).toEqual(expected)
})

test('closing waits until a finished recording is in the note', async () => {
  let unfinished: 'recording' | null = 'recording'
  const {log, closing} = open(
    {},
    {
      getUnfinished: () => unfinished,
      waitForRecording: async () => void (unfinished = null),
    },
  )
  await closing.close()
  expect(log).toEqual(['gone', 'closed'])
})

test("somebody else's emptied note stays", async () => {
  const {log, closing} = open({note: emptyNote, page: ''}, {canDelete: () => false})
  await closing.close()
  expect(log).toEqual(['save: , ', 'gone', 'closed'])
})

test('a rename counts although the page never came', async () => {
  const {log, writer, closing} = open({hasShown: false, page: null})
  writer.rename('Ship')
  await closing.close()
  expect(log).toEqual(['save: Ship, Two sails', 'gone', 'closed'])
})

test('a refused save holds the sheet once; then the text is kept as a copy', async () => {
  const {log, closing} = open({page: 'Three', refuses: true})
  expect(await closing.close()).toBe(false)
  expect(await closing.close()).toBe(true)
  expect(log).toEqual(['Could not save', 'copy: Three', 'gone', 'closed'])
})

test('two presses are one', async () => {
  const {log, closing} = open({note: createDraftNote(), page: 'Idea'})
  expect(await Promise.all([closing.createFromDraft(), closing.createFromDraft()])).toEqual([
    true,
    false,
  ])
  expect(log).toEqual(['create: Idea', 'gone', 'closed'])
})

test.each<[string, Situation, string]>([
  ['nothing was written', {page: ''}, 'Add content'],
  ['it is refused', {page: 'Idea', refuses: true}, 'Could not create the note'],
])('a draft stays open when %s', async (_situation, situation, told) => {
  const {log, closing} = open({note: createDraftNote(), ...situation})
  await closing.createFromDraft()
  expect(log).toEqual([told])
})

test('a deleted note takes its last words along', async () => {
  const {log, closing} = open({page: 'Three'})
  await closing.deleteNote()
  expect(log).toEqual(['save: Boat, Three', 'delete', 'gone', 'deleted'])
})
