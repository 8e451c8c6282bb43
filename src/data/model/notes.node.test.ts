import {i18n} from '@/i18n/i18n'
import type {Note, NoteNode} from '../types'
import {
  createEmptyNoteContent,
  extractTextFromNoteContent,
  hasMeaningfulNoteContent,
  normalizeNoteText,
  stripUnsupportedNoteContent,
  textToContent,
} from './noteContent'
import {
  applyNoteSharingMetadata,
  isCallRecordingSyncEvent,
  isNoteOwner,
  isSharedNote,
  mergeOpenNoteSharing,
  preserveCachedSharedNotes,
  preserveNoteSharingMetadata,
  protectCachedCallNoteContent,
} from './noteProtection'
import {
  buildNoteCreatePayload,
  buildWorkspaceUpdatePayload,
  sanitizeNoteCreatePayload,
} from './writeBodies'

const node = (type: string, ...content: NoteNode[]): NoteNode => ({type, content})
const text = (characters: string): NoteNode => ({type: 'text', text: characters})
const doc = (...content: NoteNode[]) => ({type: 'doc' as const, content})
const paragraph = (...content: NoteNode[]) => node('paragraph', ...content)

describe('a note’s document', () => {
  test('has a paragraph for each line, fields in the editor’s order', () => {
    expect(JSON.stringify(textToContent(' a\r\n\nb'))).toBe(
      JSON.stringify(doc(paragraph(text(' a\r')), paragraph(), paragraph(text('b')))),
    )
    expect(createEmptyNoteContent()).toEqual(textToContent(null))
  })

  test.each([
    [0, ''],
    [7, '7'],
    [true, 'true'],
    [' a \n\t b\u00a0', 'a b'],
    [doc(paragraph(text('a'), {type: 'hardBreak'}, text('b'))), 'a b'],
    [doc(paragraph(text('a')), paragraph(text('b'))), 'a b'],
    [['a', text('b')], 'a b'],
  ])('converts %j to the text %p', (value, expected) => {
    expect(extractTextFromNoteContent(value)).toBe(expected)
  })

  test.each([
    [createEmptyNoteContent(), false],
    [doc(paragraph(text('   '))), false],
    [doc(node('bulletList', node('listItem', paragraph()))), false],
    [doc(node('heading')), true],
    [doc(paragraph({type: 'hardBreak'})), true],
    [doc({type: 'audioBlock'}), true],
    [undefined, false],
  ])('%j has content: %p', (content, isWorth) => {
    expect(hasMeaningfulNoteContent(content)).toBe(isWorth)
  })

  const divider = {type: 'horizontalRule'}
  test.each([
    [doc(divider), createEmptyNoteContent()],
    [
      doc(node('bulletList', node('listItem', {type: 'audioBlock'}))),
      doc(node('bulletList', node('listItem', paragraph()))),
    ],
    [doc(paragraph(text('a'), divider)), doc(paragraph(text('a')))],
    [doc(node('orderedList'), text('a')), doc(text('a'))],
  ])('%j becomes %j in the editor', (content, expected) => {
    expect(stripUnsupportedNoteContent(content)).toEqual(expected)
  })

  test('text with only white space becomes empty', () => {
    expect(normalizeNoteText('\n\t\u00a0\u2028\ufeff')).toBe('')
  })
})

const make = (fields: Partial<Note> = {}): Note => ({
  id: 'n1',
  title: 'Note',
  text: '',
  content: createEmptyNoteContent(),
  ...fields,
})

describe('a recorded call', () => {
  const cached = make({
    kind: ' Call ',
    summary: 'Short',
    text: 'Short\nand all that was said',
    content: textToContent('Short'),
    transcript: ['a'],
  })
  const merge = (incoming: Partial<Note>, held = cached) =>
    protectCachedCallNoteContent(held, make({noteType: 'recording', ...incoming}))

  test('keeps its full text when the response contains only the summary', () => {
    expect(merge({summary: 'Shorter', text: 'Shorter ', title: 'New'})).toMatchObject({
      title: 'New',
      summary: 'Shorter',
      text: cached.text,
      content: textToContent(cached.text),
      transcript: ['a'],
    })
  })

  test.each([
    ['its own text', {summary: 'Short', text: 'More'}, cached],
    ['no text', {}, cached],
    ['another kind', {summary: 'Short', noteType: 'text'}, cached],
    ['another id', {summary: 'Short', id: 'n2'}, cached],
    ['a summary, when the cache has no more either', {summary: 'New'}, {...cached, text: 'Short'}],
  ])('is replaced by a copy with %s', (_situation, incoming, held) => {
    expect(merge(incoming, held)).toEqual(make({noteType: 'recording', ...incoming}))
  })

  test.each([
    [{entityType: 'Call_Recordings'}, true],
    [{entityType: 'note', eventType: 'call-recording.updated'}, true],
    [{entityType: 'note', eventType: 'callrecording'}, false],
  ])('is the subject of the event %j: %p', (event, isAbout) => {
    expect(isCallRecordingSyncEvent(event)).toBe(isAbout)
  })
})

describe('a shared note', () => {
  const owner = {userId: 'u1', role: 'owner'}
  const guest = {userId: 'u2', role: 'editor'}
  const shared = make({collaborators: [owner, guest]})

  test.each([
    [{collaborators: [owner]}, false],
    [{collaborators: [owner], isCollaboration: true}, true],
    [
      {
        collaborators: [
          {...guest, isActive: false},
          {...guest, removedAt: '2026-03-10'},
        ],
      },
      false,
    ],
    [{collaborators: [guest]}, true],
  ])('%j: %p', (fields, expected) => {
    expect(isSharedNote(make(fields))).toBe(expected)
  })

  test('stays when a list omits it, and keeps its collaborators when a copy omits them', () => {
    const personal = make({id: 'n2'})
    expect(preserveCachedSharedNotes([], [personal, shared])).toEqual([shared])
    const next = [make({title: 'New'}), personal]
    const merged = preserveNoteSharingMetadata(next, [shared])
    expect(merged).toEqual([make({title: 'New', collaborators: shared.collaborators}), personal])
    expect(merged[1]).toBe(personal)
    expect(preserveNoteSharingMetadata(merged, [shared])).toBe(merged)
    expect(applyNoteSharingMetadata([make({title: 'New'})], [shared])).toEqual([merged[0]])
  })

  test('an open note gets new collaborators only if they changed', () => {
    expect(mergeOpenNoteSharing(shared, make({collaborators: [owner, guest]}))).toBe(shared)
    expect(mergeOpenNoteSharing(shared, make({collaborators: [owner]})).collaborators).toEqual([
      owner,
    ])
    expect(isNoteOwner(make(), null)).toBe(false)
  })
})

describe('request bodies', () => {
  beforeAll(() => i18n.setLanguage('en'))

  test.each([
    [{text: ` ${'a'.repeat(100)}\nb`}, 'a'.repeat(63 + 1)],
    [{text: ''}, 'New note'],
    [{title: ' ', text: 'a'}, ''],
  ])('%j is titled %p', (note, title) => {
    expect(buildNoteCreatePayload(note).title).toBe(title)
  })

  test('contain an empty reference of a note only if it was cleared', () => {
    const body = buildNoteCreatePayload({title: 'A', eventId: 'e1', summary: ' '})
    const content = createEmptyNoteContent()
    expect(sanitizeNoteCreatePayload(body)).toEqual({title: 'A', text: '', content, eventId: 'e1'})
    expect(sanitizeNoteCreatePayload(body, ['workspaceId'])).toHaveProperty('workspaceId', null)
  })

  test('contain only the changed fields of a workspace', () => {
    expect(buildWorkspaceUpdatePayload({id: 'w1', goal: null as unknown as string})).toEqual({
      goal: '',
    })
    expect(buildWorkspaceUpdatePayload({name: ' '})).toEqual({name: 'New workspace'})
  })
})
