import {Extension} from '@tiptap/core'
import {Plugin} from '@tiptap/pm/state'
import {ySyncPluginKey} from '@tiptap/y-tiptap'

/**
 * Undo takes back what was typed in one go, also while others write. The binding remembers of an edit by somebody else
 * that it can't be undone here, and begins a new step with the next cursor that moves: each letter would be one.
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
