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
  ['a recording that was left out comes first', [A, old], [heading], [A, heading]],
  ['one that was kept stays in its place', [A, S, old], [heading, A], [S, heading, A]],
  ['nothing comes twice', [A, A], [A, A], [A]],
  ['an image comes back, too', [old, image], [heading], [image, heading]],
  [
    'without ids recordings differ by their addresses',
    [audio({audioUrl: 'u'}), audio({audioUrl: '', localUrl: 'l'}), audio({audioUrl: 'u'})],
    [],
    [audio({audioUrl: 'u'}), audio({audioUrl: '', localUrl: 'l'})],
  ],
  ['one inside a list comes back, too', [list(old, A)], [old], [A, old]],
  ['one that moved into a list stays there', [A, old], [list(old, A)], [list(old, A)]],
])('%s', (_situation, current, organized, expected) => {
  const merged = mergeOrganizedContentWithPreservedBlocks(doc(...current), doc(...organized))
  expect(merged).toEqual(doc(...expected))
})
