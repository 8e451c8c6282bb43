import {EditorState, TextSelection} from '@tiptap/pm/state'
import {noteSchema} from './extensions'
import {restoreCursorAfterRemoteEdit} from './preserveCursor'

/** Lines of a note; "|" is the cursor. */
function stateOf(lines: string[]) {
  const content = lines.map(line => {
    const text = line.replace('|', '')
    return {type: 'paragraph', content: text ? [{type: 'text', text}] : []}
  })
  const doc = noteSchema.nodeFromJSON({type: 'doc', content})
  const cursor = 1 + Math.max(0, lines.join('\n\n').indexOf('|'))
  return EditorState.create({doc, selection: TextSelection.create(doc, cursor)})
}

function linesOf({doc, selection}: EditorState) {
  const place = selection.$head
  return doc.content.content.map((line, index) =>
    index === place.index(0)
      ? `${line.textContent.slice(0, place.parentOffset)}|${line.textContent.slice(place.parentOffset)}`
      : line.textContent,
  )
}

test.each([
  ['split before the cursor', ['Tent and pot|'], ['Tent |', 'and pot'], ['Tent ', 'and pot|']],
  [
    'split while letters were on their way',
    ['Tent and pot, two|'],
    ['Tent , two|', 'and pot'],
    ['Tent ', 'and pot, two|'],
  ],
  ['split behind the cursor', ['Tent| and pot'], ['Tent| ', 'and pot'], null],
  ['a new line elsewhere', ['Tent|', 'Pot'], ['Tent|', 'Pot', 'Map'], null],
  ['joined', ['Tent', ' and| pot', 'Map'], ['Tent and pot', '|Map'], ['Tent and| pot', 'Map']],
  [
    'joined while letters were on their way',
    ['Tent', ' and two| pots', 'Map'],
    ['Tent and pots', '|Map'],
    ['Tent and two| pots', 'Map'],
  ],
  ['made anew, such as for a list', ['Tent|', 'Map'], ['Tent', '|Map'], ['Tent|', 'Map']],
  [
    'made anew while letters were on their way',
    ['Tent, two|', 'Map'],
    ['Tent', '|Map'],
    ['Tent, two|', 'Map'],
  ],
  ['deleted', ['Tent', 'Pot|', 'Map'], ['Tent', '|Map'], null],
])('the cursor’s line was %s', (_what, before, now, expected) => {
  const state = stateOf(now)
  const following = restoreCursorAfterRemoteEdit(stateOf(before), state)
  expect(following && linesOf(state.apply(following))).toEqual(expected)
})
