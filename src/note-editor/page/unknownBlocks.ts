import {Node} from '@tiptap/core'
import type {Schema} from '@tiptap/pm/model'
import {extractTextFromNoteContent} from '@/data/model/noteContent'
import type {NoteContent, NoteNode} from '@/data/types'

const UNKNOWN_BLOCK = 'unknownBlock'

/**
 * Carries a block that this editor can't show, as another version of the app or an agent may have written it.
 * One such block would otherwise empty the whole note. It is read-only and is saved as it came.
 */
export const UnknownBlock = Node.create({
  name: UNKNOWN_BLOCK,
  group: 'block',
  atom: true,
  // Typing would replace it.
  selectable: false,
  addAttributes: () => ({json: {default: '{}'}}),
  parseHTML: () => [{tag: 'div[data-type="unknown-block"]'}],
  renderHTML: ({node, HTMLAttributes}) => [
    'div',
    {...HTMLAttributes, 'data-type': 'unknown-block', class: 'tandeo-unknown-block'},
    textOfUnknownBlock(node.attrs) || '…',
  ],
})

const textOfUnknownBlock = ({json}: {json?: unknown}): string =>
  extractTextFromNoteContent(readBlock(json))

function readBlock(json: unknown): unknown {
  try {
    return JSON.parse(String(json))
  } catch {
    return null
  }
}

function fits(schema: Schema, block: unknown): boolean {
  try {
    schema.nodeFromJSON(block).check()
    return true
  } catch {
    return false
  }
}

/** The block as the editor can take it: as little of it as possible is closed to writing. */
function wrap(schema: Schema, block: NoteNode): NoteNode {
  if (fits(schema, block)) return block
  if (Array.isArray(block?.content)) {
    const opened = {...block, content: block.content.map(child => wrap(schema, child))}
    if (fits(schema, opened)) return opened
  }
  return {type: UNKNOWN_BLOCK, attrs: {json: JSON.stringify(block ?? null)}}
}

export function wrapUnknownBlocks(schema: Schema, document: NoteContent): NoteContent {
  const blocks = Array.isArray(document?.content) ? document.content : []
  if (blocks.length > 0 && fits(schema, document)) return document
  const content = blocks.map(block => wrap(schema, block))
  return {type: 'doc', content: content.length > 0 ? content : [{type: 'paragraph'}]}
}

/** The block as it is stored. */
export function unwrapBlock(block: NoteNode): NoteNode {
  if (block.type === UNKNOWN_BLOCK) return readBlock(block.attrs?.json) as NoteNode
  return block.content ? {...block, content: block.content.map(unwrapBlock)} : block
}

/** The document as it is stored, with every unknown block back in its own form. */
export const unwrapUnknownBlocks = (document: NoteContent): NoteContent => ({
  ...document,
  content: document.content.map(unwrapBlock),
})
