import {createEmptyNoteContent, isNoteDocument} from '@/data/model/noteContent'
import type {NoteContent, NoteNode} from '@/data/types'

/** Functions that delete a recording from a note's document and restore it. */

export interface AudioDeleteReceipt {
  /** Child indexes from the document's root to the recording. */
  path: number[]
  node: NoteNode
}

/** `node` can be invalid in a damaged note. */
const isRecording = (node: NoteNode, id: string) =>
  node?.type === 'audioBlock' && String((node.attrs?.id as string | null | undefined) ?? '') === id

function findRecording(
  siblings: NoteNode[],
  id: string,
): (AudioDeleteReceipt & {siblings: NoteNode[]}) | null {
  for (const [index, node] of siblings.entries()) {
    if (isRecording(node, id)) return {path: [index], node, siblings}
    const inside = Array.isArray(node?.content) && findRecording(node.content, id)
    if (inside) return {...inside, path: [index, ...inside.path]}
  }
  return null
}

export const findAudioBlock = (content: unknown, id: string): NoteNode | undefined =>
  isNoteDocument(content) ? findRecording(content.content, id)?.node : undefined

/** Returns a copy of the document without the recording, or null if the recording isn't in it. */
export function removeAudioBlockById(
  content: unknown,
  id: string,
): {content: NoteContent; receipt: AudioDeleteReceipt} | null {
  if (!isNoteDocument(content)) return null
  const changed = structuredClone(content)
  const found = findRecording(changed.content, id)
  if (!found) return null
  const {path, node, siblings} = found
  siblings.splice(siblings.indexOf(node), 1)
  return {
    content: changed.content.length > 0 ? changed : createEmptyNoteContent(),
    receipt: {path, node},
  }
}

/** Returns a copy of the document with the recording restored, or null if it already contains the recording. */
export function restoreAudioBlock(
  content: unknown,
  {path, node}: AudioDeleteReceipt,
): NoteContent | null {
  if (!isNoteDocument(content)) return null
  const id = (node.attrs?.id as string | null | undefined) ?? ''
  if (id !== '' && findAudioBlock(content, id)) return null
  const changed = structuredClone(content)
  const siblings = path
    .slice(0, -1)
    .reduce<NoteNode[] | undefined>((nodes, index) => nodes?.[index]?.content, changed.content)
  // If the list that contained the recording was deleted, restore it at the top level.
  if (siblings) siblings.splice(path.at(-1) ?? siblings.length, 0, node)
  else changed.content.splice(path[0]!, 0, node)
  return changed
}
