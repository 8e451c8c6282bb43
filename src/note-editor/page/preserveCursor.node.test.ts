/** @jest-environment jsdom */
import {Editor} from '@tiptap/core'
import {Collaboration} from '@tiptap/extension-collaboration'
import {EditorState, TextSelection} from '@tiptap/pm/state'
import * as Y from 'yjs'
import {createSeededRandom} from '../../../testing/dataStore'
import {noteExtensions, noteSchema} from './extensions'
import {PreserveCursor, restoreCursorAfterRemoteEdit} from './preserveCursor'
import {createSeedUpdate} from './sharedDocument'

/** Creates an editor state from lines of text. "|" marks the cursor. */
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
    'split while typed letters were in flight',
    ['Tent and pot, two|'],
    ['Tent , two|', 'and pot'],
    ['Tent ', 'and pot, two|'],
  ],
  ['split behind the cursor', ['Tent| and pot'], ['Tent| ', 'and pot'], null],
  ['a new line elsewhere', ['Tent|', 'Pot'], ['Tent|', 'Pot', 'Map'], null],
  ['joined', ['Tent', ' and| pot', 'Map'], ['Tent and pot', '|Map'], ['Tent and| pot', 'Map']],
  [
    'joined while typed letters were in flight',
    ['Tent', ' and two| pots', 'Map'],
    ['Tent and pots', '|Map'],
    ['Tent and two| pots', 'Map'],
  ],
  ['replaced, such as by a list item', ['Tent|', 'Map'], ['Tent', '|Map'], ['Tent|', 'Map']],
  [
    'replaced while typed letters were in flight',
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

const paragraph = (text: string) => ({
  type: 'paragraph',
  content: text ? [{type: 'text', text}] : [],
})
/** Lines with "-" may be deleted by the other user. */
const LINES = ['One', '', '-', 'Two', '', 'Three four', '-', '', 'Five']
const START = createSeedUpdate({
  title: '',
  content: {type: 'doc', content: LINES.map(paragraph)},
})

function openSharedPage() {
  const shared = new Y.Doc()
  Y.applyUpdate(shared, START)
  const editor = new Editor({
    element: document.createElement('div'),
    extensions: [...noteExtensions(), Collaboration.configure({document: shared}), PreserveCursor],
  })
  const unsent: Uint8Array[] = []
  shared.on('update', (update: Uint8Array, origin: unknown) => {
    if (origin !== 'remote') unsent.push(update)
  })
  return {
    editor,
    getLines() {
      const lines: {text: string; start: number}[] = []
      editor.state.doc.descendants((node, position) => {
        if (node.isTextblock) lines.push({text: node.textContent, start: position + 1})
      })
      return lines
    },
    async sendTo(other: Y.Doc) {
      for (const update of unsent.splice(0)) Y.applyUpdate(other, update, 'remote')
      // The cursor is restored in a microtask.
      await Promise.resolve()
    },
    shared,
  }
}

/** One user types words while the other one restructures the note. Letters arrive late. */
async function writeTogether(seed: number) {
  const random = createSeededRandom(seed)
  const pick = <Item>(items: readonly Item[]) => items[Math.floor(random() * items.length)]!
  const [writer, other] = [openSharedPage(), openSharedPage()]
  const words: string[] = []
  function moveCursor() {
    const {text, start} = pick(writer.getLines().filter(line => line.text !== '-'))
    writer.editor.commands.setTextSelection(start + pick([0, text.length]))
    words.push('')
  }
  const restructure: ((previous?: {text: string}) => void)[] = [
    () => {
      const line = other.getLines().find(({text}) => text === '-')
      if (line) other.editor.commands.deleteRange({from: line.start - 1, to: line.start + 2})
    },
    // Letters that both users add to the end of a line may mix, so only join to a line in which the writer hasn't
    // typed.
    previous => /[a-z]$/.test(previous?.text ?? '') && other.editor.commands.joinBackward(),
    () => other.editor.commands.splitBlock(),
    () => other.editor.commands.toggleBulletList(),
    () => other.editor.commands.toggleHeading({level: 1}),
  ]
  moveCursor()
  for (let step = 0; step < 15; step += 1) {
    const what = random()
    if (what < 0.5) {
      const letter = String.fromCharCode(0x4e00 + step)
      writer.editor.view.dispatch(writer.editor.state.tr.insertText(letter))
      words.push(words.pop() + letter)
    } else if (what < 0.6) {
      await writer.sendTo(other.shared)
      moveCursor()
    } else if (what < 0.9) {
      const lines = other.getLines()
      const line = pick(lines.filter(({text}) => text !== '' && text !== '-'))
      other.editor.commands.setTextSelection(line.start)
      pick(restructure)(lines[lines.indexOf(line) - 1])
      await other.sendTo(writer.shared)
    } else await writer.sendTo(other.shared)
  }
  await other.sendTo(writer.shared)
  await writer.sendTo(other.shared)
  const [text, otherText] = [writer, other].map(page =>
    page
      .getLines()
      .map(line => line.text)
      .join('|'),
  )
  for (const page of [writer, other]) page.editor.destroy()
  expect(otherText).toBe(text)
  for (const word of words) expect(text).toContain(word)
}

test('typed words stay in one piece while another user restructures the note', async () => {
  for (let seed = 1; seed <= 100; seed += 1) await writeTogether(seed)
})
