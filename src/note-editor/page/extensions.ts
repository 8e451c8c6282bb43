import {Extension, type Extensions, getSchema} from '@tiptap/core'
import {Highlight} from '@tiptap/extension-highlight'
import {Image} from '@tiptap/extension-image'
import {TaskItem, TaskList} from '@tiptap/extension-list'
import {Color, TextStyle} from '@tiptap/extension-text-style'
import {StarterKit} from '@tiptap/starter-kit'
import {AudioBlock} from './audioBlock'
import {CallSummaryBlock} from './callSummary'
import {Pasting} from './pasting'
import {UnknownBlock} from './unknownBlocks'

/** Whether a link with this URL can be opened. Other links stay in the document unchanged. */
export const canOpenUrl = (address: string) => /^(https?|mailto|tel):/i.test(address)

/** Browsers can't move the cursor to the start of a note that begins with a checkbox, so these shortcuts do it. */
const GoToStart = Extension.create({
  name: 'toTheStart',
  addKeyboardShortcuts() {
    const goToStart = () => this.editor.commands.focus('start')
    return {'Control-Home': goToStart, 'Meta-ArrowUp': goToStart}
  },
})

/**
 * Extensions for all content that a note can have. Every page uses the same ones, so that none drops content written in
 * another.
 */
export const noteExtensions = ({callSummaryLabel = '', emptyItemLabel = ''} = {}): Extensions => [
  StarterKit.configure({
    heading: {levels: [1, 2, 3, 4]},
    link: {
      openOnClick: false,
      // `target` and `rel` aren't stored in the note.
      HTMLAttributes: {target: null, rel: null},
      isAllowedUri: (address, {defaultValidate}) => defaultValidate(address) && canOpenUrl(address),
    },
    // Private and shared notes use different undo extensions.
    undoRedo: false,
    // Adds an empty paragraph after a last block that the cursor can't enter, such as an image.
    trailingNode: {
      notAfter: ['heading', 'bulletList', 'orderedList', 'taskList', 'blockquote', 'codeBlock'],
    },
    dropcursor: false,
  }),
  TaskList,
  TaskItem.configure({
    nested: true,
    // The text of the item without that of nested items.
    a11y: {checkboxLabel: item => item.firstChild?.textContent || emptyItemLabel},
  }),
  GoToStart,
  Pasting,
  Image,
  TextStyle,
  Color,
  Highlight.configure({multicolor: true}),
  AudioBlock,
  CallSummaryBlock.configure({label: callSummaryLabel}),
  UnknownBlock,
]

export const noteSchema = getSchema(noteExtensions())
