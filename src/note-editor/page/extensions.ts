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

/** Only these can be pressed. The address in the document stays as it is. */
export const canOpen = (address: string) => /^(https?|mailto|tel):/i.test(address)

/** By itself, a browser stops where the note begins with a checkbox, which no cursor can enter. */
const ToTheStart = Extension.create({
  name: 'toTheStart',
  addKeyboardShortcuts() {
    const goToStart = () => this.editor.commands.focus('start')
    return {'Control-Home': goToStart, 'Meta-ArrowUp': goToStart}
  },
})

/** All that a note can be made of: the same on every page, so that no page loses what another wrote. */
export const noteExtensions = ({callSummaryLabel = '', emptyItemLabel = ''} = {}): Extensions => [
  StarterKit.configure({
    heading: {levels: [1, 2, 3, 4]},
    link: {
      openOnClick: false,
      // What a link looks like is no part of the note.
      HTMLAttributes: {target: null, rel: null},
      isAllowedUri: (address, {defaultValidate}) => defaultValidate(address) && canOpen(address),
    },
    // Each page brings its own.
    undoRedo: false,
    // After what the cursor can't enter there is a line to write in.
    trailingNode: {
      notAfter: ['heading', 'bulletList', 'orderedList', 'taskList', 'blockquote', 'codeBlock'],
    },
    dropcursor: false,
  }),
  TaskList,
  TaskItem.configure({
    nested: true,
    // The item's own words, without those of the items below it.
    a11y: {checkboxLabel: item => item.firstChild?.textContent || emptyItemLabel},
  }),
  ToTheStart,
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
