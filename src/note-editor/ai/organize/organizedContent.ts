import type {NoteContent, NoteNode} from '@/data/types'
import {NOTE_CALL_SUMMARY_NODE} from '../../kit/setup'

const textOf = (value: unknown): string =>
  typeof value === 'string' || typeof value === 'number' ? String(value) : ''

/** Returns a key for a block that AI can't write itself, or null for text and invalid blocks. */
function getPreservedBlockKey(node: NoteNode): string | null {
  const {type, attrs = {}} = node ?? {}
  if (type === 'audioBlock') {
    const address = textOf(attrs.audioUrl) || textOf(attrs.localUrl)
    return `audio:${textOf(attrs.id).trim() || address.trim() || JSON.stringify(attrs)}`
  }
  if (type === 'image') return `image:${textOf(attrs.src).trim()}`
  return type === NOTE_CALL_SUMMARY_NODE ? `call-summary:${textOf(attrs.text)}` : null
}

const flattenNode = (node: NoteNode): NoteNode[] => [
  node,
  ...(Array.isArray(node?.content) ? node.content.flatMap(flattenNode) : []),
]

/**
 * Returns the text organized by AI. Recordings, images and call summaries that it lacks are restored above it,
 * including those from inside lists.
 */
export function mergeOrganizedContentWithPreservedBlocks(
  current: NoteContent,
  organized: NoteContent,
): NoteContent {
  const seen = new Set<string>()
  const isNew = (key: string) => {
    const size = seen.size
    return seen.add(key).size > size
  }
  const retained = organized.content.filter(node => {
    const key = getPreservedBlockKey(node)
    return key === null || isNew(key)
  })
  for (const node of retained.flatMap(flattenNode)) seen.add(getPreservedBlockKey(node) ?? '')
  const preserved = (current.content ?? []).flatMap(flattenNode).filter(node => {
    const key = getPreservedBlockKey(node)
    return key !== null && isNew(key)
  })
  return structuredClone({type: 'doc', content: [...preserved, ...retained]})
}
