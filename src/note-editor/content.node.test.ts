import type {Note, NoteContent, NoteNode} from '@/data/types'
import {getInitialContent, getPersistableNoteContent, hasNotePayload} from './content'

const paragraph = (text?: string): NoteNode => ({
  type: 'paragraph',
  content: text ? [{type: 'text', text}] : [],
})
const audio = (attrs: object): NoteNode => ({type: 'audioBlock', attrs: {id: 'a', ...attrs}})
const doc = (...content: NoteNode[]): NoteContent => ({type: 'doc', content})
const note = (fields: Partial<Note>) => ({text: '', content: doc(), ...fields}) as Note

test('a call shows recordings, summary and text, and is stored without summary and waveforms', () => {
  const stored = doc(
    paragraph('Notes'),
    {type: 'callSummary', attrs: {text: 'Old'}},
    audio({waveform: [1]}),
  )
  const opened = getInitialContent(note({kind: ' Call', summary: ' We\n agreed ', content: stored}))
  expect(opened).toEqual(
    doc(audio({}), {type: 'callSummary', attrs: {text: 'We agreed'}}, paragraph('Notes')),
  )
  expect(getPersistableNoteContent(opened)).toEqual(doc(audio({}), paragraph('Notes')))
})

test('an empty document is filled from the note’s text', () => {
  expect(getInitialContent(note({text: 'One\nTwo', content: doc(paragraph())}))).toEqual(
    doc(paragraph('One'), paragraph('Two')),
  )
})

test('waveforms are removed at any depth, and invalid documents stay unchanged', () => {
  const item = {type: 'listItem', content: [audio({waveform: [1], source: 'upload'})]}
  const stored = doc({type: 'bulletList', content: [item]})
  expect(JSON.stringify(getPersistableNoteContent(stored))).not.toContain('waveform')
  expect(getPersistableNoteContent('text')).toBe('text')
})

test('invalid nodes are kept', () => {
  const damaged: unknown[] = [null, 'x', {type: 'audioBlock', attrs: 'none'}, {content: [null]}]
  const stored = doc(...(damaged as NoteNode[]), paragraph('Notes'))
  for (const kind of ['text', 'call']) {
    const opened = getInitialContent(note({kind, summary: '', content: stored}))
    expect(getPersistableNoteContent(opened)).toEqual(stored)
  }
})

test.each([
  ['a placeholder title', 'Новая  заметка', '', doc(paragraph()), false],
  ['a real title', 'Plans', '', doc(), true],
  ['text', '', ' a ', doc(), true],
  ['a recording alone', '', '', doc(audio({})), true],
  ['only whitespace', ' ', '\n', doc(paragraph('  ')), false],
])('%s', (_situation, title, text, content, expected) => {
  expect(hasNotePayload(title, text, content)).toBe(expected)
})
