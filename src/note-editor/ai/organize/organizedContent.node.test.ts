import type {NoteNode} from '@/data/types'
import {mergeOrganizedContentWithPreservedBlocks} from './organizedContent'

const doc = (...content: NoteNode[]) => ({type: 'doc' as const, content})
const audio = (attrs: Record<string, unknown>): NoteNode => ({type: 'audioBlock', attrs})
const A = audio({id: 'a'})
const S: NoteNode = {type: 'callSummary', attrs: {text: 'Agreed'}}
const image: NoteNode = {type: 'image', attrs: {src: 'https://x/1.png'}}
const old: NoteNode = {type: 'paragraph', content: [{type: 'text', text: 'old'}]}
const list = (...content: NoteNode[]): NoteNode => ({
  type: 'bulletList',
  content: [{type: 'listItem', content}],
})
const heading: NoteNode = {type: 'heading', attrs: {level: 2}}

test.each([
  ['a recording that is missing in the AI’s text is put first', [A, old], [heading], [A, heading]],
  ['a recording in the AI’s text stays in its place', [A, S, old], [heading, A], [S, heading, A]],
  ['duplicates are removed', [A, A], [A, A], [A]],
  ['a missing image is restored as well', [old, image], [heading], [image, heading]],
  [
    'recordings without IDs are identified by their URLs',
    [audio({audioUrl: 'u'}), audio({audioUrl: '', localUrl: 'l'}), audio({audioUrl: 'u'})],
    [],
    [audio({audioUrl: 'u'}), audio({audioUrl: '', localUrl: 'l'})],
  ],
  ['a missing recording from a list is restored as well', [list(old, A)], [old], [A, old]],
  ['a recording that was moved into a list stays there', [A, old], [list(old, A)], [list(old, A)]],
])('%s', (_situation, current, organized, expected) => {
  const merged = mergeOrganizedContentWithPreservedBlocks(doc(...current), doc(...organized))
  expect(merged).toEqual(doc(...expected))
})
