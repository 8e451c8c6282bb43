/*
 * Checks the positions at which blocks are inserted, using small documents built with
 * `noteSchema`.
 */
import {EditorState, TextSelection} from '@tiptap/pm/state'
import {noteSchema} from './extensions'
import {findNoteEnd, findPositionBelow} from './insertBlocks'

const paragraph = (text?: string) => ({
  type: 'paragraph',
  content: text ? [{type: 'text', text}] : [],
})
const list = {type: 'bulletList', content: [{type: 'listItem', content: [paragraph('Anna')]}]}

test.each([
  ['the only line of an empty note is replaced', [paragraph()], ''],
  ['an empty last line is replaced', [paragraph('Sails'), paragraph()], 'Sails'],
  ['a last line with text stays', [paragraph('Sails')], 'Sails'],
  ['blocks go after a list, not into it', [list], 'Anna'],
])('%s', (_situation, content, kept) => {
  const note = noteSchema.nodeFromJSON({type: 'doc', content})
  // For `Sails` and an empty paragraph the sizes are 7 and 2, so the range is 7 to 9.
  const {from, to} = findNoteEnd(note)
  expect(to).toBe(note.content.size)
  // Depth 0 means that the position lies between top-level blocks, not inside one.
  expect(note.resolve(from).depth).toBe(0)
  expect(note.textBetween(0, from)).toBe(kept)
  expect(note.slice(from, to).content.textBetween(0, to - from)).toBe('')
})

test('while the user types, blocks are inserted below the whole list or paragraph', () => {
  const doc = noteSchema.nodeFromJSON({type: 'doc', content: [list, paragraph('Sails')]})
  const positionFor = (cursor: number) =>
    findPositionBelow(EditorState.create({doc, selection: TextSelection.create(doc, cursor)}))
  // Position 5 is after `An`, inside paragraph, item and list. The list's size is 6 + 2 + 2 = 10,
  // so the blocks go to 10.
  expect(positionFor(5)).toBe(doc.firstChild!.nodeSize)
  expect(positionFor(doc.content.size - 2)).toBe(doc.content.size)
})
