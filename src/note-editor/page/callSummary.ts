import {Node} from '@tiptap/core'
import {NOTE_CALL_SUMMARY_NODE} from '../kit/setup'

/** Editor node for the summary of a call. It is shown above the note's text and never saved with it. */
export const CallSummaryBlock = Node.create<{label: string}>({
  name: NOTE_CALL_SUMMARY_NODE,
  group: 'block',
  atom: true,
  selectable: false,
  draggable: false,
  addOptions: () => ({label: ''}),
  addAttributes: () => ({text: {default: '', rendered: false}}),
  parseHTML: () => [{tag: 'aside[data-type="call-summary"]'}],
  renderHTML({node, HTMLAttributes}) {
    const {text} = node.attrs
    return [
      'aside',
      {...HTMLAttributes, 'data-type': 'call-summary', class: 'tandeo-call-summary'},
      ['div', {class: 'tandeo-call-summary__label'}, this.options.label],
      ['div', {class: 'tandeo-call-summary__text'}, typeof text === 'string' ? text : ''],
    ]
  },
})
