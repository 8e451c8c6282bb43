import type {NoteContent, NoteNode} from '@/data/types'

const TEXT_BLOCKS = new Set(['paragraph', 'heading', 'codeBlock'])

/** Returns an empty list for invalid nodes, which a damaged note can contain. */
const childrenOf = (node: Partial<NoteNode> | null): readonly NoteNode[] =>
  Array.isArray(node?.content) ? node.content : []

const inlineText = (node: NoteNode | null): string =>
  node?.type === 'hardBreak' ? '\n' : (node?.text ?? childrenOf(node).map(inlineText).join(''))

export function getTextLines(node: NoteNode | null): string[] {
  if (node && TEXT_BLOCKS.has(node.type)) return [inlineText(node)]
  return childrenOf(node).flatMap(getTextLines)
}

/** Returns the note's text with one line per paragraph, including nested ones. */
export const readText = ({content}: NoteContent): string => content.flatMap(getTextLines).join('\n')
