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

function findPath(nodes: readonly NoteNode[], id: string): number[] | null {
  for (const [index, node] of nodes.entries()) {
    if (isRecording(node, id)) return [index]
    const inside = Array.isArray(node?.content) && findPath(node.content, id)
    if (inside) return [index, ...inside]
  }
  return null
}

export const findAudioBlock = (content: unknown, id: string): NoteNode | undefined => {
  let nodes = isNoteDocument(content) ? content.content : []
  let node: NoteNode | undefined
  for (const index of findPath(nodes, id) ?? []) {
    node = nodes[index]
    nodes = node?.content ?? []
  }
  return node
}

/** Returns a copy of the nodes with `change` applied at the path, or null if the path doesn't exist. */
function changeList(
  nodes: readonly NoteNode[],
  [first = 0, ...rest]: readonly number[],
  change: (list: NoteNode[], index: number) => void,
): NoteNode[] | null {
  const list = [...nodes]
  if (rest.length === 0) {
    change(list, first)
    return list
  }
  const node = list[first]
  const inside = node?.content && changeList(node.content, rest, change)
  if (!node || !inside) return null
  list[first] = {...node, content: inside}
  return list
}

export function removeAudioBlockById(
  content: unknown,
  id: string,
): {content: NoteContent; receipt: AudioDeleteReceipt} | null {
  const node = findAudioBlock(content, id)
  if (!isNoteDocument(content) || !node) return null
  const path = findPath(content.content, id)!
  const left = changeList(content.content, path, (list, index) => list.splice(index, 1))!
  return {
    content: {...content, content: left.length > 0 ? left : createEmptyNoteContent().content},
    receipt: {path, node: structuredClone(node)},
  }
}

/** Returns the document with the recording restored, or null if it already contains the recording. */
export function restoreAudioBlock(
  content: unknown,
  {path, node}: AudioDeleteReceipt,
): NoteContent | null {
  if (!isNoteDocument(content)) return null
  const id = (node.attrs?.id as string | null | undefined) ?? ''
  if (id !== '' && findAudioBlock(content, id)) return null
  const insert = (list: NoteNode[], index: number) => {
    list.splice(Math.min(Math.max(0, index), list.length), 0, structuredClone(node))
  }
  const nodes = content.content
  const restored =
    (path.length > 0 && changeList(nodes, path, insert)) ||
    changeList(nodes, [path[0] ?? nodes.length], insert)!
  return {...content, content: restored}
}
