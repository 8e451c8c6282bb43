import {Extension} from '@tiptap/core'
import type {Node, ResolvedPos} from '@tiptap/pm/model'
import {type EditorState, Plugin, TextSelection, type Transaction} from '@tiptap/pm/state'
import {ySyncPluginKey} from '@tiptap/y-tiptap'

interface Line {
  node: Node
  start: number
}

function linesOf(doc: Node): Line[] {
  const lines: Line[] = []
  doc.descendants((node, place) => {
    if (node.isTextblock) lines.push({node, start: place + 1})
    return !node.isTextblock
  })
  return lines
}

/**
 * Returns the line's text, with "\n" for each node that isn't text, so that offsets in the text and in the line are
 * equal.
 */
const textOf = ({node}: Line) => node.textBetween(0, node.content.size, undefined, '\n')

/** The types of all blocks around a position, such as a paragraph in an item of a list. */
const blockTypesAt = (position: ResolvedPos) =>
  Array.from({length: position.depth + 1}, (_, depth) => position.node(depth).type.name).join()

interface CursorLine {
  cursorLine: Line
  /** Offset in the line. */
  cursor: number
}

/**
 * Moves the cursor after another user has split its line. Letters typed before the cursor that the other user hadn't
 * received yet stayed at the end of the first half, so they are moved with it.
 */
function followSplit(tr: Transaction, {cursorLine, cursor}: CursorLine, first: Line, second: Line) {
  const [before, head, tail] = [textOf(cursorLine), textOf(first), textOf(second)]
  if (tail === '' || before.length !== head.length + tail.length) return null
  for (let lateCount = 0; lateCount <= Math.min(cursor, head.length); lateCount += 1) {
    const [from, split] = [cursor - lateCount, head.length - lateCount]
    const rest = before.slice(0, from) + before.slice(cursor)
    if (head !== rest.slice(0, split) + before.slice(from, cursor) || tail !== rest.slice(split))
      continue
    if (from <= split) return null
    const place = second.start + from - split
    // The second line changes first, so that positions in the first line stay valid.
    if (lateCount > 0)
      tr.insert(place, first.node.content.cut(split)).delete(
        first.start + split,
        first.start + head.length,
      )
    return tr.setSelection(TextSelection.create(tr.doc, place))
  }
  return null
}

/**
 * Moves the cursor after the text of its line was moved behind `head` in another line. Letters typed meanwhile were
 * removed with the old line, so they are inserted again.
 */
function followMove(tr: Transaction, {cursorLine, cursor}: CursorLine, line: Line, head: string) {
  const [before, now] = [textOf(cursorLine), textOf(line)]
  const lateCount = head.length + before.length - now.length
  const from = cursor - lateCount
  // None of the line's text is left: the line was deleted.
  if (lateCount < 0 || from < 0 || (lateCount > 0 && lateCount === before.length)) return null
  if (now !== head + before.slice(0, from) + before.slice(cursor)) return null
  const place = line.start + head.length + from
  tr.insert(place, cursorLine.node.content.cut(from, cursor))
  return tr.setSelection(TextSelection.create(tr.doc, place + lateCount))
}

/**
 * Returns a transaction that restores the cursor after a remote edit, or null if the cursor is right. When another user
 * splits the cursor's line, joins it to the previous one or turns it into a list or heading, the shared document
 * recreates the text elsewhere and the cursor is lost, as are letters typed meanwhile.
 */
export function restoreCursorAfterRemoteEdit(
  before: EditorState,
  {doc, selection, tr}: EditorState,
) {
  const {$head, empty} = before.selection
  if (!empty || !$head.parent.isTextblock) return null
  const [lines, linesNow] = [linesOf(before.doc), linesOf(doc)]
  const index = lines.findIndex(({start}) => start === $head.start())
  const place = {cursorLine: lines[index]!, cursor: $head.parentOffset}
  const currentLine = linesNow.find(({start}) => start === selection.$head.start())
  if (
    currentLine?.node.type === place.cursorLine.node.type &&
    textOf(currentLine) === textOf(place.cursorLine) &&
    selection.$head.parentOffset === place.cursor
  )
    return null
  const [previous, previousNow] = [lines[index - 1], linesNow[index - 1]]
  const [now, next] = [linesNow[index], linesNow[index + 1]]
  const added = linesNow.length - lines.length
  // A split at the very start of the line replaces the line, as a move does.
  if (added === 1 && now && next)
    return (
      followSplit(tr, place, now, next) ?? (textOf(now) ? null : followMove(tr, place, next, ''))
    )
  if (added === -1 && previous && previousNow)
    return followMove(tr, place, previousNow, textOf(previous))
  if (added !== 0 || !now) return null
  // If the block is the same, text before the cursor was deleted and the cursor is right.
  const isSameBlock =
    selection.$head.start() === now.start && blockTypesAt($head) === blockTypesAt(selection.$head)
  return isSameBlock ? null : followMove(tr, place, now, '')
}

export const PreserveCursor = Extension.create({
  name: 'followLine',
  addProseMirrorPlugins: () => [
    new Plugin({
      view: () => ({
        update(view, before) {
          const {state} = view
          const sync = ySyncPluginKey.getState(state)
          if (before.doc === state.doc || !sync?.isChangeOrigin || sync.isUndoRedoOperation) return
          const restoreCursor = restoreCursorAfterRemoteEdit(before, state)
          if (!restoreCursor) return
          // The Yjs binding ignores changes made while it applies a remote edit, so dispatch this one afterwards.
          queueMicrotask(() => {
            if (!view.isDestroyed && view.editable && view.state.doc === state.doc)
              view.dispatch(restoreCursor)
          })
        },
      }),
    }),
  ],
})
