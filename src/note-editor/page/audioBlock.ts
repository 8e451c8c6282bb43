import {type Editor, Node} from '@tiptap/core'
import type {NoteNode} from '@/data/types'
import type {NoteAudioBlockAttributes, NoteEditorCommand} from '../kit/messages'
import {insertBlocks} from './insertBlocks'

/** A recording or a film. The player that the app injects builds itself inside the element. */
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

/** The block with what follows it: its words, if there are any, and a line to go on writing in. */
export function audioBlockNodes(attributes: NoteAudioBlockAttributes): NoteNode[] {
  const words = (attributes.transcriptText || attributes.transcript || '').trim()
  // What was said into a recording lives as text in the note; a file keeps its own.
  const attrs =
    words && attributes.source !== 'upload'
      ? {...attributes, transcriptStatus: 'ready', transcriptText: '', transcript: ''}
      : {...attributes}
  const paragraph = {type: 'paragraph', content: [{type: 'text', text: words}]}
  return [{type: 'audioBlock', attrs}, ...(words ? [paragraph] : []), {type: 'paragraph'}]
}

/** Whether the command was one for recordings. */
export function handleAudioCommand(editor: Editor, {type, payload}: NoteEditorCommand): boolean {
  if (type !== 'tandeo-insert-audio-block') return false
  // It may be in the note from an earlier try, whose answer got lost.
  if (!editor.$doc.querySelector('audioBlock', {id: payload.id}))
    insertBlocks(editor, audioBlockNodes(payload))
  return true
}
