import {
  prosemirrorJSONToYDoc,
  updateYFragment,
  yXmlFragmentToProsemirrorJSON,
} from '@tiptap/y-tiptap'
import {modifyAwarenessUpdate} from 'y-protocols/awareness'
import * as Y from 'yjs'
import type {NoteContent} from '@/data/types'
import {getPersistableNoteContent} from '../content'
import {SHARED_DOCUMENT} from '../kit/collaboration'
import {noteSchema} from './extensions'
import {unwrapUnknownBlocks, wrapUnknownBlocks} from './unknownBlocks'

/** Conversions between a note and its shared Yjs document, for the editor page and the service. */

/** Exported for the service, because Yjs documents only work with the copy of the library that created them. */
export {modifyAwarenessUpdate, Y}

const forSharing = (content: NoteContent) =>
  wrapUnknownBlocks(noteSchema, getPersistableNoteContent(content))

export const getSharedTitle = (document: Y.Doc): string | undefined =>
  document.getMap<string>(SHARED_DOCUMENT.meta).get(SHARED_DOCUMENT.title)

export const getSharedContent = (document: Y.Doc): NoteContent =>
  unwrapUnknownBlocks(
    yXmlFragmentToProsemirrorJSON(
      document.getXmlFragment(SHARED_DOCUMENT.content),
    ) as unknown as NoteContent,
  )

/** Returns the Yjs update that fills an empty shared document with this note. */
export function createSeedUpdate({
  title,
  content,
}: {
  title: string
  content: NoteContent
}): Uint8Array {
  const document = prosemirrorJSONToYDoc(noteSchema, forSharing(content), SHARED_DOCUMENT.content)
  document.getMap(SHARED_DOCUMENT.meta).set(SHARED_DOCUMENT.title, title)
  return Y.encodeStateAsUpdate(document)
}

/** Merges a note that was saved without the shared document into it. Only the parts that differ are changed. */
export function mergeNoteIntoDocument(
  document: Y.Doc,
  {title, content}: {title: string; content: NoteContent},
) {
  const fragment = document.getXmlFragment(SHARED_DOCUMENT.content)
  const node = noteSchema.nodeFromJSON(forSharing(content))
  document.transact(() => {
    updateYFragment(document, fragment, node, {mapping: new Map(), isOMark: new Map()})
    if (getSharedTitle(document) !== title)
      document.getMap(SHARED_DOCUMENT.meta).set(SHARED_DOCUMENT.title, title)
  })
}
