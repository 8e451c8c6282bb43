import {Extension} from '@tiptap/core'
import type {Node} from '@tiptap/pm/model'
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

/** The cursor's line is now two. What was typed at its end meanwhile stayed behind, at the end of the first. */
function followSplit({doc, tr}: EditorState, own: Line, cursor: number): Transaction | null {
  const lines = linesOf(doc)
  const place = lines.findIndex(({start}) => start === own.start)
  const [first, second] = [lines[place], lines[place + 1]]
  if (!first || !second) return null
  const [before, head, tail] = [textOf(own), textOf(first), textOf(second)]
  if (tail === '' || before.length !== head.length + tail.length) return null
  let split = head.length
  while (split >= 0 && before !== head.slice(0, split) + tail + head.slice(split)) split -= 1
  if (split < 0 || cursor <= split) return null
  const late = first.node.content.cut(split)
  // From the back, so that the places before stay.
  if (late.size > 0)
    tr.insert(second.start + tail.length, late).delete(
      first.start + split,
      first.start + head.length,
    )
  const selected = second.start - late.size + cursor - split
  return tr.setSelection(TextSelection.create(tr.doc, selected))
}

/** The cursor's line now ends the one before it. What was typed meanwhile went away with the line. */
function followJoin(
  {doc, tr}: EditorState,
  previous: Line,
  own: Line,
  cursor: number,
): Transaction | null {
  const joined = linesOf(doc).find(({start}) => start === previous.start)
  if (!joined) return null
  const [head, tail, now] = [textOf(previous), textOf(own), textOf(joined)]
  const late = head.length + tail.length - now.length
  const from = cursor - late
  // Nothing of it is left: the line was deleted.
  if (late < 0 || from < 0 || (late > 0 && late === tail.length)) return null
  if (now !== head + tail.slice(0, from) + tail.slice(cursor)) return null
  const place = joined.start + head.length + from
  tr.insert(place, own.node.content.cut(from, cursor))
  return tr.setSelection(TextSelection.create(tr.doc, place + late))
}

/**
 * Where somebody else began a new line inside the one with the cursor, or joined it to the one before, the shared
 * document has moved the words, and the cursor stayed where they were. This brings it back behind the same words,
 * with all that was typed in between.
 */
export function followLine(before: EditorState, now: EditorState): Transaction | null {
  const {$head, empty} = before.selection
  if (!empty || !$head.parent.isTextblock) return null
  const lines = linesOf(before.doc)
  const place = lines.findIndex(({start}) => start === $head.start())
  const [previous, own] = [lines[place - 1], lines[place]!]
  const added = linesOf(now.doc).length - lines.length
  if (added === 1) return followSplit(now, own, $head.parentOffset)
  if (added === -1 && previous) return followJoin(now, previous, own, $head.parentOffset)
  return null
}

export const FollowLine = Extension.create({
  name: 'followLine',
  addProseMirrorPlugins: () => [
    new Plugin({
      view: () => ({
        update(view, before) {
          const {state} = view
          const sync = ySyncPluginKey.getState(state)
          if (before.doc === state.doc || !sync?.isChangeOrigin || sync.isUndoRedoOperation) return
          const following = followLine(before, state)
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
