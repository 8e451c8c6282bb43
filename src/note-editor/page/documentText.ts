import type {NoteContent, NoteNode} from '@/data/types'

const TEXT_BLOCKS = new Set(['paragraph', 'heading', 'codeBlock'])

/** A damaged note can hold anything in a node's place. */
const childrenOf = (node: Partial<NoteNode> | null): readonly NoteNode[] =>
  Array.isArray(node?.content) ? node.content : []

const inlineText = (node: NoteNode | null): string =>
  node?.type === 'hardBreak' ? '\n' : (node?.text ?? childrenOf(node).map(inlineText).join(''))

export function linesOf(node: NoteNode | null): string[] {
  if (node && TEXT_BLOCKS.has(node.type)) return [inlineText(node)]
  return childrenOf(node).flatMap(linesOf)
}

/** One line for each paragraph, whatever it stands in. */
export const readText = ({content}: NoteContent): string => content.flatMap(linesOf).join('\n')
