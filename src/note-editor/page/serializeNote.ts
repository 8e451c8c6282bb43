import type {Node} from '@tiptap/pm/model'
import type {NoteNode} from '@/data/types'
import type {PageContent} from '../kit/messages'
import {getTextLines} from './documentText'
import {unwrapBlock} from './unknownBlocks'

interface SerializedBlock {
  json: NoteNode
  lines: string[]
}

/** Editor nodes are immutable, so their results are cached and only edited blocks are serialized again. */
const cache = new WeakMap<Node, SerializedBlock>()

function serializeBlock(block: Node): SerializedBlock {
  let result = cache.get(block)
  if (!result) {
    const json = unwrapBlock(block.toJSON() as NoteNode)
    result = {json, lines: getTextLines(json)}
    cache.set(block, result)
  }
  return result
}

/** Returns the editor's document in its stored form, and its text. */
export function serializeNote(document: Node): PageContent {
  const blocks = document.children.map(serializeBlock)
  return {
    content: {type: 'doc', content: blocks.map(({json}) => json)},
    text: blocks.flatMap(({lines}) => lines).join('\n'),
  }
}
