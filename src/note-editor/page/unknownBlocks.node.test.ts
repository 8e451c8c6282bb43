/*
 * Puts notes that the editor schema can't represent through two round trips: wrapping and
 * unwrapping, and seeding a Yjs document and reading it back. Both tests in the describe block run
 * for each entry of the table. The tests after it check how little of a note gets wrapped, and
 * what a note without blocks turns into.
 */
import type {NoteContent} from '@/data/types'
import {noteSchema} from './extensions'
import {createSeedUpdate, getSharedContent, Y} from './sharedDocument'
import {unwrapUnknownBlocks, wrapUnknownBlocks} from './unknownBlocks'

const text = (content: string, ...marks: object[]) => ({type: 'text', text: content, marks})
const paragraph = (...content: object[]) => ({type: 'paragraph', content})
const mystery = {type: 'mystery', attrs: {level: 3}, content: [paragraph(text('secret'))]}

const documents: [string, unknown[]][] = [
  ['a block from a newer app', [paragraph(text('a')), mystery]],
  [
    'an unknown block inside a list',
    [{type: 'bulletList', content: [{type: 'listItem', content: [mystery]}]}],
  ],
  ['an unknown mark', [paragraph(text('a', {type: 'sparkle'})), paragraph(text('b'))]],
  ['an empty text', [paragraph(text('')), paragraph(text('b'))]],
  ['an empty list', [{type: 'bulletList', content: []}]],
  ['an image inside a line', [paragraph(text('a'), {type: 'image', attrs: {src: 'https://a/b'}})]],
  ['invalid values instead of blocks', [null, 5, 'text', {}]],
]

const documentOf = (content: unknown[]) => ({type: 'doc', content}) as NoteContent

describe.each(documents)('a note with %s', (_situation, content) => {
  const note = documentOf(content)

  test('can be displayed and is saved unchanged', () => {
    const shown = wrapUnknownBlocks(noteSchema, note)
    // `nodeFromJSON` throws on unknown node types but doesn't enforce content rules, so `check()`
    // is needed to catch cases such as the list without items.
    expect(() => noteSchema.nodeFromJSON(shown).check()).not.toThrow()
    expect(unwrapUnknownBlocks(shown)).toEqual(note)
  })

  test('is unchanged in a shared document', () => {
    const shared = new Y.Doc()
    Y.applyUpdate(shared, createSeedUpdate({title: '', content: note}))
    // `text()` writes `marks: []` when no marks are given. Empty mark lists are dropped on both
    // sides, so the comparison ignores whether they survive the shared document.
    const without = (value: unknown) =>
      JSON.parse(
        JSON.stringify(value, (key, inner) =>
          key === 'marks' && inner?.length === 0 ? undefined : inner,
        ),
      )
    expect(without(getSharedContent(shared))).toEqual(without(note))
  })
})

test('only the unknown block is read-only', () => {
  const shown = wrapUnknownBlocks(noteSchema, documentOf([paragraph(text('a')), mystery]))
  // The paragraph passes the schema by itself and is returned as it is. Only `mystery` fails and
  // is replaced.
  expect(shown.content.map(({type}) => type)).toEqual(['paragraph', 'unknownBlock'])
})

test.each([[{type: 'doc'}], [{type: 'doc', content: []}], [null]])(
  '%j becomes an empty note',
  broken => {
    const shown = wrapUnknownBlocks(noteSchema, broken as NoteContent)
    expect(shown.content).toEqual([{type: 'paragraph'}])
  },
)
