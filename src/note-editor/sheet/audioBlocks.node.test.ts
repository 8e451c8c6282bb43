import type {NoteContent, NoteNode} from '@/data/types'
import {findAudioBlock, removeAudioBlockById, restoreAudioBlock} from './audioBlocks'

const text = (value: string): NoteNode => ({
  type: 'paragraph',
  content: [{type: 'text', text: value}],
})
const audio = (id: string): NoteNode => ({type: 'audioBlock', attrs: {id}})
const item = (...content: NoteNode[]): NoteNode => ({
  type: 'bulletList',
  content: [{type: 'listItem', content}],
})
const doc = (...content: NoteNode[]): NoteContent => ({type: 'doc', content})

test('a deleted recording is restored at its old position, at any depth', () => {
  const before = doc(text('a'), item(text('b'), audio('x')), audio('y'))
  const removed = removeAudioBlockById(before, 'x')!
  expect(removed.content).toEqual(doc(text('a'), item(text('b')), audio('y')))
  expect(findAudioBlock(before, 'x')).toBeDefined()
  expect(restoreAudioBlock(removed.content, removed.receipt)).toEqual(before)
})

test('recordings can be deleted from a damaged note', () => {
  const damaged = [null, {type: 'paragraph', content: 'text'}] as unknown as NoteNode[]
  expect(removeAudioBlockById(doc(...damaged, audio('x')), 'x')?.content).toEqual(doc(...damaged))
})

test('deleting the only block leaves one empty paragraph', () => {
  expect(removeAudioBlockById(doc(audio('x')), 'x')?.content).toEqual(
    doc({type: 'paragraph', content: []}),
  )
  expect(removeAudioBlockById(doc(audio('x')), 'z')).toBeNull()
})

test.each([
  ['its list was deleted', doc(text('a')), {path: [1, 0, 1], node: audio('x')}, [0, 'x']],
  ['the note became shorter', doc(text('a')), {path: [7], node: audio('x')}, [0, 'x']],
])('if %s, the recording is restored at the top level', (_situation, now, receipt, [, id]) => {
  const restored = restoreAudioBlock(now, receipt)
  expect(restored?.content[1]).toEqual(audio(id as string))
})

test('a recording that is already in the note isn’t restored again', () => {
  expect(restoreAudioBlock(doc(audio('x')), {path: [0], node: audio('x')})).toBeNull()
})
