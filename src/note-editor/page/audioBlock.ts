import {type Editor, Node} from '@tiptap/core'
import type {NoteNode} from '@/data/types'
import type {NoteAudioBlockAttributes, NoteEditorCommand} from '../kit/messages'
import {insertBlocks} from './insertBlocks'

/** Editor node for a recording or video. `audioPlayer.ts` renders the player inside its element. */
export const AudioBlock = Node.create({
  name: 'audioBlock',
  group: 'block',
  atom: true,
  selectable: false,
  draggable: false,
  addAttributes: () => ({
    id: {default: null},
    audioUrl: {default: ''},
    kind: {default: 'audio'},
    source: {default: ''},
    localUrl: {default: ''},
    duration: {default: 0},
    transcriptStatus: {default: 'none'},
    transcriptText: {default: ''},
    transcript: {default: ''},
    createdAt: {default: ''},
    status: {default: 'local'},
  }),
  parseHTML: () => [{tag: 'div[data-type="audio-block"]'}],
  renderHTML: ({HTMLAttributes}) => [
    'div',
    {...HTMLAttributes, 'data-type': 'audio-block', class: 'tandeo-audio-block'},
  ],
})

/**
 * Returns the audio block, a paragraph with its transcript if there is one, and an empty paragraph to continue writing
 * in.
 */
export function createAudioBlockNodes(attributes: NoteAudioBlockAttributes): NoteNode[] {
  const words = (attributes.transcriptText || attributes.transcript || '').trim()
  // A recording's transcript is stored only as text in the note. An uploaded file also keeps it in its attributes.
  const attrs =
    words && attributes.source !== 'upload'
      ? {...attributes, transcriptStatus: 'ready', transcriptText: '', transcript: ''}
      : {...attributes}
  const paragraph = {type: 'paragraph', content: [{type: 'text', text: words}]}
  return [{type: 'audioBlock', attrs}, ...(words ? [paragraph] : []), {type: 'paragraph'}]
}

/** Runs the command if it inserts audio. Returns false for other commands. */
export function handleAudioCommand(editor: Editor, {type, payload}: NoteEditorCommand): boolean {
  if (type !== 'tandeo-insert-audio-block') return false
  // The block may already be in the note from an earlier attempt whose response was lost.
  if (!editor.$doc.querySelector('audioBlock', {id: payload.id}))
    insertBlocks(editor, createAudioBlockNodes(payload))
  return true
}
