import {
  createEmptyNoteContent,
  hasMeaningfulNoteContent,
  isNoteDocument,
  normalizeNoteText,
  textToContent,
} from '@/data/model/noteContent'
import type {Note, NoteContent, NoteNode} from '@/data/types'
import {NOTE_CALL_SUMMARY_NODE} from './kit/setup'

/** Converts a note's stored document for the editor, and back. Invalid nodes of a damaged document are kept. */

const AUDIO_BLOCK = 'audioBlock'

export const isCallNote = ({kind}: Pick<Note, 'kind'>): boolean =>
  typeof kind === 'string' && kind.trim().toLowerCase() === 'call'

/** Removes a recording's waveform, because each editor computes it again. */
function withoutWaveform(node: NoteNode): NoteNode {
  if (node?.type !== AUDIO_BLOCK || node.attrs?.waveform === undefined) return node
  const {waveform: _waveform, ...attrs} = node.attrs
  return {...node, attrs}
}

const cleanNodes = (
  nodes: readonly NoteNode[],
  isDropped: (node: NoteNode) => boolean,
): NoteNode[] =>
  nodes
    .filter(node => !isDropped(node))
    .map(withoutWaveform)
    .map(node =>
      Array.isArray(node?.content) ? {...node, content: cleanNodes(node.content, isDropped)} : node,
    )

const isSummary = (node: NoteNode) => node?.type === NOTE_CALL_SUMMARY_NODE

/** Returns the document without content that the editor only displays, such as a call's summary. */
export const getPersistableNoteContent = <Content>(content: Content): Content =>
  isNoteDocument(content) ? {...content, content: cleanNodes(content.content, isSummary)} : content

/**
 * Returns the initial document for the editor. For a call, the summary is shown between the recordings and the text.
 */
export function getInitialContent(
  note: Pick<Note, 'content' | 'text' | 'summary' | 'kind'>,
): NoteContent {
  if (!isCallNote(note)) {
    if (isNoteDocument(note.content) && hasMeaningfulNoteContent(note.content)) {
      return {...note.content, content: cleanNodes(note.content.content, () => false)}
    }
    return note.text ? textToContent(note.text) : createEmptyNoteContent()
  }
  const base = isNoteDocument(note.content)
    ? getPersistableNoteContent(note.content)
    : createEmptyNoteContent()
  const summary = normalizeNoteText(note.summary)
  if (summary === '') return base
  const isRecording = (node: NoteNode) => node?.type === AUDIO_BLOCK
  return {
    ...base,
    content: [
      ...base.content.filter(isRecording),
      {type: NOTE_CALL_SUMMARY_NODE, attrs: {text: summary}},
      ...base.content.filter(node => !isRecording(node)),
    ],
  }
}

const PLACEHOLDER_TITLES = new Set(['новая заметка', 'untitled', 'untitled note'])

/** Returns whether a note has any content worth keeping. */
export function hasNotePayload(title: string, text: string, content: unknown): boolean {
  const named = normalizeNoteText(title).toLowerCase()
  return (
    (named !== '' && !PLACEHOLDER_TITLES.has(named)) ||
    normalizeNoteText(text) !== '' ||
    hasMeaningfulNoteContent(content)
  )
}
