import {EditorState, TextSelection} from '@tiptap/pm/state'
import {noteSchema} from './extensions'
import {findEnd, findPlaceBelow} from './insertBlocks'

const paragraph = (text?: string) => ({
  type: 'paragraph',
  content: text ? [{type: 'text', text}] : [],
})
const list = {type: 'bulletList', content: [{type: 'listItem', content: [paragraph('Anna')]}]}

test.each([
  ['an empty note gives its only line', [paragraph()], ''],
  ['a free last line is used', [paragraph('Sails'), paragraph()], 'Sails'],
  ['written lines stay', [paragraph('Sails')], 'Sails'],
  ['a list is followed, not entered', [list], 'Anna'],
])('%s', (_situation, content, kept) => {
  const note = noteSchema.nodeFromJSON({type: 'doc', content})
  const {from, to} = findEnd(note)
  expect(to).toBe(note.content.size)
  expect(note.resolve(from).depth).toBe(0)
  expect(note.textBetween(0, from)).toBe(kept)
  expect(note.slice(from, to).content.textBetween(0, to - from)).toBe('')
})

test('what comes while somebody writes stands below the whole list or paragraph', () => {
  const doc = noteSchema.nodeFromJSON({type: 'doc', content: [list, paragraph('Sails')]})
  const placeFor = (cursor: number) =>
    findPlaceBelow(EditorState.create({doc, selection: TextSelection.create(doc, cursor)}))
  expect(placeFor(5)).toBe(doc.firstChild!.nodeSize)
  expect(placeFor(doc.content.size - 2)).toBe(doc.content.size)
})
