import {Node} from '@tiptap/core'
import type {Schema} from '@tiptap/pm/model'
import {extractTextFromNoteContent} from '@/data/model/noteContent'
import type {NoteContent, NoteNode} from '@/data/types'

const UNKNOWN_BLOCK = 'unknownBlock'

/**
 * Editor node for a block that this editor doesn't know, for example from a newer app version or an agent. Without it,
 * one such block would make the whole note appear empty. The block is read-only and saved unchanged.
 */
export const UnknownBlock = Node.create({
  name: UNKNOWN_BLOCK,
  group: 'block',
  atom: true,
  // Typing would replace a selected block.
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
  extractTextFromNoteContent(parseBlock(json))

function parseBlock(json: unknown): unknown {
  try {
    return JSON.parse(String(json))
  } catch {
    return null
  }
}

function isValid(schema: Schema, block: unknown): boolean {
  try {
    schema.nodeFromJSON(block).check()
    return true
  } catch {
    return false
  }
}

/** Wraps the smallest invalid part of the block in an unknown block, so that the rest stays editable. */
function wrapInvalidParts(schema: Schema, block: NoteNode): NoteNode {
  if (isValid(schema, block)) return block
  if (Array.isArray(block?.content)) {
    const withWrappedContent = {
      ...block,
      content: block.content.map(child => wrapInvalidParts(schema, child)),
    }
    if (isValid(schema, withWrappedContent)) return withWrappedContent
  }
  return {type: UNKNOWN_BLOCK, attrs: {json: JSON.stringify(block ?? null)}}
}

export function wrapUnknownBlocks(schema: Schema, document: NoteContent): NoteContent {
  const blocks = Array.isArray(document?.content) ? document.content : []
  if (blocks.length > 0 && isValid(schema, document)) return document
  const content = blocks.map(block => wrapInvalidParts(schema, block))
  return {type: 'doc', content: content.length > 0 ? content : [{type: 'paragraph'}]}
}

/** Returns the block in its stored form. */
export function unwrapBlock(block: NoteNode): NoteNode {
  if (block.type === UNKNOWN_BLOCK) return parseBlock(block.attrs?.json) as NoteNode
  return block.content ? {...block, content: block.content.map(unwrapBlock)} : block
}

/** Returns the document in its stored form, with unknown blocks unwrapped. */
export const unwrapUnknownBlocks = (document: NoteContent): NoteContent => ({
  ...document,
  content: document.content.map(unwrapBlock),
})
