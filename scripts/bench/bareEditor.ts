/** Minimal ProseMirror editor for comparison, with or without a shared Yjs document. */
import {baseKeymap} from '@tiptap/pm/commands'
import {keymap} from '@tiptap/pm/keymap'
import {Schema} from '@tiptap/pm/model'
import {EditorState} from '@tiptap/pm/state'
import {EditorView} from '@tiptap/pm/view'
import {prosemirrorJSONToYDoc, ySyncPlugin} from '@tiptap/y-tiptap'

const schema = new Schema({
  nodes: {
    doc: {content: 'paragraph+'},
    paragraph: {content: 'text*', toDOM: () => ['p', 0]},
    text: {},
  },
})

Object.assign(window, {
  startBareEditor(content: object, isShared: boolean) {
    const keys = keymap(baseKeymap)
    const state = isShared
      ? EditorState.create({
          schema,
          plugins: [
            ySyncPlugin(
              prosemirrorJSONToYDoc(schema, content, 'default').getXmlFragment('default'),
            ),
            keys,
          ],
        })
      : EditorState.create({doc: schema.nodeFromJSON(content), plugins: [keys]})
    new EditorView(document.body, {state})
  },
})
