import {Extension} from '@tiptap/core'
import {Plugin} from '@tiptap/pm/state'
import {ySyncPluginKey} from '@tiptap/y-tiptap'

/**
 * Makes undo revert whole groups of typed text while others edit the note. After a remote edit, the Yjs binding starts
 * a new undo step at every cursor movement, because it still treats the last change as one that can't be undone. Each
 * typed letter would then be its own step.
 */
export const UndoGrouping = Extension.create({
  name: 'undoInSteps',
  addProseMirrorPlugins: () => [
    new Plugin({
      filterTransaction(transaction) {
        if (!transaction.docChanged && !transaction.getMeta(ySyncPluginKey))
          transaction.setMeta(ySyncPluginKey, {addToHistory: true})
        return true
      },
    }),
  ],
})
