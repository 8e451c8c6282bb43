import type {NoteContent, NoteNode} from '@/data/types'

/**
 * The rich-text document of a note. The editor detects changes by comparing serialized documents, so nodes
 * created here have their fields in the editor's order.
 */

/** Nodes that have no meaning without text. */
const PLAIN_CONTAINERS = new Set([
  'doc',
  'paragraph',
  'bulletList',
  'orderedList',
  'listItem',
  'taskList',
  'taskItem',
  'text',
])
/** Node types that the editor doesn't support. */
const UNSUPPORTED = new Set(['audioBlock', 'horizontalRule'])
const LISTS = new Set(['bulletList', 'orderedList', 'taskList'])
const TEXT_BLOCKS = new Set(['paragraph', 'heading'])

const emptyParagraph = (): NoteNode => ({type: 'paragraph', content: []})

/** Converts text to one line: trims it and replaces each run of white space with one space. */
export const normalizeNoteText = (text: string | null | undefined): string =>
  (text ?? '').replace(/\s+/g, ' ').trim()

/** Creates a document with one paragraph per line. */
export const textToContent = (text: string | null | undefined): NoteContent => ({
  type: 'doc',
  content: (text ?? '')
    .split('\n')
    .map(line =>
      line === '' ? emptyParagraph() : {type: 'paragraph', content: [{type: 'text', text: line}]},
    ),
})

export const createEmptyNoteContent = (): NoteContent => textToContent('')

const isNode = (value: unknown): value is Partial<NoteNode> =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

/** Returns whether an external value is a document that the editor can open. */
export const isNoteDocument = (value: unknown): value is NoteContent =>
  isNode(value) && value.type === 'doc' && Array.isArray(value.content)

function nodeText(node: unknown): string {
  if (!isNode(node)) return ''
  if (typeof node.text === 'string') return node.text
  if (node.type === 'hardBreak') return '\n'
  return Array.isArray(node.content) ? node.content.map(nodeText).join(' ') : ''
}

/** Returns the plain text of a document, node, list of nodes or plain value in one line. */
export function extractTextFromNoteContent(value: unknown): string {
  if (!value) return ''
  if (typeof value === 'string') return normalizeNoteText(value)
  if (typeof value === 'number' || value === true) return String(value)
  return normalizeNoteText(
    Array.isArray(value) ? value.map(extractTextFromNoteContent).join(' ') : nodeText(value),
  )
}

/** Returns whether the document contains text or another visible block. */
export function hasMeaningfulNoteContent(node: unknown): boolean {
  if (!isNode(node)) return false
  if (typeof node.text === 'string' && node.text.trim() !== '') return true
  if (node.type && !PLAIN_CONTAINERS.has(node.type)) return true
  return Array.isArray(node.content) && node.content.some(hasMeaningfulNoteContent)
}

function stripNode(node: NoteNode): NoteNode[] {
  if (UNSUPPORTED.has(node.type)) return []
  if (!Array.isArray(node.content)) return [node]
  const content = node.content.flatMap(stripNode)
  if (content.length > 0) return [{...node, content}]
  if (LISTS.has(node.type)) return []
  return [{...node, content: TEXT_BLOCKS.has(node.type) ? [] : [emptyParagraph()]}]
}

/** Removes recordings and dividers, and lists that become empty. */
export function stripUnsupportedNoteContent(document: NoteContent): NoteContent {
  const content = document.content.flatMap(stripNode)
  return {type: 'doc', content: content.length > 0 ? content : [emptyParagraph()]}
}
