import {textToContent} from '@/data/model/noteContent'
import type {Note} from '@/data/types'
import {i18n} from '@/i18n/i18n'
import {createVirtualClock} from '../../../testing/virtualClock'
import {createDraftNote} from '../draftNote'
import type {EditorHandle} from '../kit/types'
import {type NoteCloseOptions, createNoteCloseHandler} from './noteCloseHandler'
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
  /** Text in the editor page; null if the page has crashed. */
  page?: string | null
  hasShown?: boolean
  answer?: boolean
  refuses?: boolean
  canEdit?: boolean
}

function open(
  {note = savedNote(), page = note.text, hasShown = true, ...answers}: Situation,
  override: Partial<NoteCloseOptions> = {},
) {
  const {answer = true, refuses = false, canEdit = true} = answers
  const log: string[] = []
  const clock = createVirtualClock()
  const refuse = () => {
    if (refuses) throw new Error('refused')
  }
  const editor = {
    hasUnreadChanges: () => false,
    async readNote() {
      if (page === null) throw new Error('The editor has gone')
      return {content: textToContent(page), text: page}
    },
    setContent: () => {},
  } as unknown as EditorHandle
  const autosaver = createNoteAutosaver(note, {
    clock,
    editor,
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
  if (hasShown) autosaver.handlePageReport(note.content, note.text)
  const closeHandler = createNoteCloseHandler({
    autosaver,
    canEdit: () => canEdit,
    canDelete: () => !autosaver.isDraft,
    mustSaveCopy: () => false,
    saveCopy: async ({text}) => void log.push(`copy: ${text}`),
    moveCopyToNewNote: async () => {},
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
  return {log, autosaver, closeHandler}
}

const emptyNote = savedNote({title: ''})
const warn = jest.spyOn(console, 'warn').mockImplementation(() => {})
afterAll(() => warn.mockRestore())

test.each<[string, Situation, string[]]>([
  ['an untouched note', {}, ['gone', 'closed']],
  ['unsaved typing', {page: 'Three'}, ['save: Boat, Three', 'gone', 'closed']],
  ['a crashed page', {page: null}, ['gone', 'closed']],
  ['a read-only note', {page: 'Three', canEdit: false}, ['gone', 'closed']],
  ['an untouched draft', {note: createDraftNote()}, ['gone', 'closed']],
  [
    'a draft and discarding it',
    {note: createDraftNote(), page: 'A'},
    ['Delete the draft?', 'gone', 'closed'],
  ],
  [
    'a draft and keeping it',
    {note: createDraftNote(), page: 'A', answer: false},
    ['Delete the draft?', 'cursor in the text'],
  ],
  [
    'an emptied note',
    {note: emptyNote, page: ''},
    ['Delete the empty note?', 'delete', 'gone', 'deleted'],
  ],
  [
    'an emptied note and keeping it',
    {note: emptyNote, page: '', answer: false},
    ['Delete the empty note?', 'cursor in the text'],
  ],
  [
    'an emptied note whose deletion is refused',
    {note: emptyNote, page: '', refuses: true},
    ['Delete the empty note?', 'Could not delete'],
  ],
])('closing %s', async (_situation, situation, expected) => {
  const {log, closeHandler} = open(situation)
  await closeHandler.close()
  expect(log).toEqual(expected)
})

test.each([
  ['a recording that is kept', 'recording', false, ['Delete the recording?']],
  ['a recording that is discarded', 'recording', true, ['Delete the recording?', 'gone', 'closed']],
  ['a file that is still uploading', 'file', false, ['Close without the file?']],
] as const)('closing with %s', async (_situation, unfinished, answer, expected) => {
  const {log, closeHandler} = open({answer}, {getUnfinished: () => unfinished})
  await closeHandler.close()
  expect(log).toEqual(expected)
})

test('closing waits until a finished recording is in the note', async () => {
  let unfinished: 'recording' | null = 'recording'
  const {log, closeHandler} = open(
    {},
    {
      getUnfinished: () => unfinished,
      waitForRecording: async () => void (unfinished = null),
    },
  )
  await closeHandler.close()
  expect(log).toEqual(['gone', 'closed'])
})

test('an emptied note of another user is not deleted', async () => {
  const {log, closeHandler} = open({note: emptyNote, page: ''}, {canDelete: () => false})
  await closeHandler.close()
  expect(log).toEqual(['save: , ', 'gone', 'closed'])
})

test('a rename is saved although the page never loaded', async () => {
  const {log, autosaver, closeHandler} = open({hasShown: false, page: null})
  autosaver.rename('Ship')
  await closeHandler.close()
  expect(log).toEqual(['save: Ship, Two sails', 'gone', 'closed'])
})

test('a failed save keeps the sheet open once; the second time the text is saved as a copy', async () => {
  const {log, closeHandler} = open({page: 'Three', refuses: true})
  expect(await closeHandler.close()).toBe(false)
  expect(await closeHandler.close()).toBe(true)
  expect(log).toEqual(['Could not save', 'copy: Three', 'gone', 'closed'])
})

test('a second press while creating the note is ignored', async () => {
  const {log, closeHandler} = open({note: createDraftNote(), page: 'Idea'})
  expect(
    await Promise.all([closeHandler.createFromDraft(), closeHandler.createFromDraft()]),
  ).toEqual([true, false])
  expect(log).toEqual(['create: Idea', 'gone', 'closed'])
})

test.each<[string, Situation, string]>([
  ['it is empty', {page: ''}, 'Add content'],
  ['the service refuses it', {page: 'Idea', refuses: true}, 'Could not create the note'],
])('a draft stays open when %s', async (_situation, situation, expectedMessage) => {
  const {log, closeHandler} = open({note: createDraftNote(), ...situation})
  await closeHandler.createFromDraft()
  expect(log).toEqual([expectedMessage])
})

test('the last edits are saved before the note is deleted', async () => {
  const {log, closeHandler} = open({page: 'Three'})
  await closeHandler.deleteNote()
  expect(log).toEqual(['save: Boat, Three', 'delete', 'gone', 'deleted'])
})

test.each([
  ['nothing typed', undefined, ['gone', 'closed']],
  ['typing', 'Three', ['copy: Three', 'gone', 'closed']],
])('a note that has been shared meanwhile, with %s', async (_name, page, expected) => {
  const {log, closeHandler} = open(
    {...(page && {page}), canEdit: false},
    {mustSaveCopy: () => true},
  )
  await closeHandler.close()
  expect(log).toEqual(expected)
})

test('typing right before a shared note became read-only is read before it closes', async () => {
  const {autosaver, closeHandler, log} = open(
    {page: 'Three', canEdit: false},
    {dismiss: async () => void log.push(autosaver.get().text)},
  )
  await closeHandler.close()
  expect(log).toEqual(['Three', 'closed'])
})
