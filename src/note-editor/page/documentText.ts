import type {NoteContent, NoteNode} from '@/data/types'

const TEXT_BLOCKS = new Set(['paragraph', 'heading', 'codeBlock'])

const inlineText = (node: NoteNode): string =>
  node.type === 'hardBreak' ? '\n' : (node.text ?? (node.content ?? []).map(inlineText).join(''))

function linesOf(node: NoteNode): string[] {
  if (TEXT_BLOCKS.has(node.type)) return [inlineText(node)]
  return (node.content ?? []).flatMap(linesOf)
}

/** One line for each paragraph, whatever it stands in. */
export const readText = ({content}: NoteContent): string => content.flatMap(linesOf).join('\n')
