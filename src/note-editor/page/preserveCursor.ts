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

/** As long as the line itself, so that places in one are places in the other. */
const textOf = ({node}: Line) => node.textBetween(0, node.content.size, undefined, '\n')

/** The types of all blocks around a position, such as a paragraph in an item of a list. */
const blockTypesAt = (position: ResolvedPos) =>
  Array.from({length: position.depth + 1}, (_, depth) => position.node(depth).type.name).join()

interface Place {
  own: Line
  /** In it. */
  cursor: number
}

/**
 * Somebody else has split the cursor's line. Letters before the cursor that they didn't know yet stayed at the end of
 * the first half.
 */
function followSplit(tr: Transaction, {own, cursor}: Place, first: Line, second: Line) {
  const [before, head, tail] = [textOf(own), textOf(first), textOf(second)]
  if (tail === '' || before.length !== head.length + tail.length) return null
  for (let late = 0; late <= Math.min(cursor, head.length); late += 1) {
    const [from, split] = [cursor - late, head.length - late]
    const rest = before.slice(0, from) + before.slice(cursor)
    if (head !== rest.slice(0, split) + before.slice(from, cursor) || tail !== rest.slice(split))
      continue
    if (from <= split) return null
    const place = second.start + from - split
    // The second line changes first, so that positions in the first line stay valid.
    if (late > 0)
      tr.insert(place, first.node.content.cut(split)).delete(
        first.start + split,
        first.start + head.length,
      )
    return tr.setSelection(TextSelection.create(tr.doc, place))
  }
  return null
}

/** The cursor's words are now elsewhere, behind the `head`. What was typed meanwhile went away with the old line. */
function followMove(tr: Transaction, {own, cursor}: Place, line: Line, head: string) {
  const [before, now] = [textOf(own), textOf(line)]
  const late = head.length + before.length - now.length
  const from = cursor - late
  // Nothing of it is left: the line was deleted.
  if (late < 0 || from < 0 || (late > 0 && late === before.length)) return null
  if (now !== head + before.slice(0, from) + before.slice(cursor)) return null
  const place = line.start + head.length + from
  tr.insert(place, own.node.content.cut(from, cursor))
  return tr.setSelection(TextSelection.create(tr.doc, place + late))
}

/**
 * Where somebody else splits the line with the cursor, joins it to the one before or makes a list or heading of it, the shared
 * document has its words in another place, and the cursor is lost. This brings it back behind the same words, with
 * all that was typed in between.
 */
export function restoreCursorAfterRemoteEdit(
  before: EditorState,
  {doc, selection, tr}: EditorState,
) {
  const {$head, empty} = before.selection
  if (!empty || !$head.parent.isTextblock) return null
  const [lines, linesNow] = [linesOf(before.doc), linesOf(doc)]
  const index = lines.findIndex(({start}) => start === $head.start())
  const place = {own: lines[index]!, cursor: $head.parentOffset}
  const stays = linesNow.find(({start}) => start === selection.$head.start())
  if (
    stays?.node.type === place.own.node.type &&
    textOf(stays) === textOf(place.own) &&
    selection.$head.parentOffset === place.cursor
  )
    return null
  const [previous, previousNow] = [lines[index - 1], linesNow[index - 1]]
  const [now, next] = [linesNow[index], linesNow[index + 1]]
  const added = linesNow.length - lines.length
  // A split at the very start replaces the old line, as a move does.
  if (added === 1 && now && next)
    return (
      followSplit(tr, place, now, next) ?? (textOf(now) ? null : followMove(tr, place, next, ''))
    )
  if (added === -1 && previous && previousNow)
    return followMove(tr, place, previousNow, textOf(previous))
  if (added !== 0 || !now) return null
  // In an unchanged block, the text before the cursor was deleted, and the cursor is right.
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
          const following = restoreCursorAfterRemoteEdit(before, state)
          if (!following) return
          // The shared document takes in nothing while it hands out what others wrote.
          queueMicrotask(() => {
            if (!view.isDestroyed && view.editable && view.state.doc === state.doc)
              view.dispatch(following)
          })
        },
      }),
    }),
  ],
})
