import {isRecord} from '@/auth/api/errors'
import {
  createEmptyNoteContent,
  hasMeaningfulNoteContent,
  isNoteDocument,
  normalizeNoteText,
  textToContent,
} from '@/data/model/noteContent'
import type {Note, NoteContent, NoteNode} from '@/data/types'

/**
 * What of a note's document goes into the editor, and what of the editor's goes back into the note. A damaged
 * one can hold anything in a node's place, and keeps it.
 */

const CALL_SUMMARY = 'callSummary'
const AUDIO_BLOCK = 'audioBlock'

export const isCallNote = ({kind}: Pick<Note, 'kind'>): boolean =>
  typeof kind === 'string' && kind.trim().toLowerCase() === 'call'

/** A recording's waveform is worked out anew by each editor. */
function withoutWaveform(node: NoteNode): NoteNode {
  if (node?.type !== AUDIO_BLOCK || !isRecord(node.attrs) || !('waveform' in node.attrs))
    return node
  const {waveform: _waveform, ...attrs} = node.attrs
  return {...node, attrs}
}

const cleanNodes = (nodes: readonly NoteNode[], drops: (node: NoteNode) => boolean): NoteNode[] =>
  nodes
    .filter(node => !drops(node))
    .map(withoutWaveform)
    .map(node =>
      Array.isArray(node?.content) ? {...node, content: cleanNodes(node.content, drops)} : node,
    )

const isSummary = (node: NoteNode) => node?.type === CALL_SUMMARY

/** The document as it may be stored: without what the editor only shows. */
export const getPersistableNoteContent = <Content>(content: Content): Content =>
  isNoteDocument(content) ? {...content, content: cleanNodes(content.content, isSummary)} : content

/** The document that the editor begins with. A call shows its summary between recording and text. */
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
      {type: CALL_SUMMARY, attrs: {text: summary}},
      ...base.content.filter(node => !isRecording(node)),
    ],
  }
}

const PLACEHOLDER_TITLES = new Set(['новая заметка', 'untitled', 'untitled note'])

/** Whether there is anything in a note that somebody would miss. */
export function hasNotePayload(title: string, text: string, content: unknown): boolean {
  const named = normalizeNoteText(title).toLowerCase()
  return (
    (named !== '' && !PLACEHOLDER_TITLES.has(named)) ||
    normalizeNoteText(text) !== '' ||
    hasMeaningfulNoteContent(content)
  )
}

/** Two states of a note are the same when these texts are. */
export const buildSnapshot = (
  title: string,
  content: unknown,
  text: string,
  pinned: boolean,
): string => JSON.stringify({title, content, text, pinned})
