import type {Node} from '@tiptap/pm/model'
import type {NoteContent, NoteNode} from '@/data/types'
import {linesOf} from './documentText'
import {unwrapBlock} from './unknownBlocks'

interface ReadBlock {
  json: NoteNode
  lines: string[]
}

/** A block of the editor never changes, it is replaced: so only what was typed in has to be read again. */
const known = new WeakMap<Node, ReadBlock>()

function readBlock(block: Node): ReadBlock {
  let read = known.get(block)
  if (!read) {
    const json = unwrapBlock(block.toJSON() as NoteNode)
    read = {json, lines: linesOf(json)}
    known.set(block, read)
  }
  return read
}

/** The document in the editor as it is stored, and its text. */
export function serializeNote(document: Node): {content: NoteContent; text: string} {
  const blocks = document.children.map(readBlock)
  return {
    content: {type: 'doc', content: blocks.map(({json}) => json)},
    text: blocks.flatMap(({lines}) => lines).join('\n'),
  }
}
