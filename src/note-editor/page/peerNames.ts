import type {Editor} from '@tiptap/core'

/** Between a name and the note's edge. */
const ROOM = 4

/** A name stands to the right of its cursor. Where that would cut it off at the note's edge, it moves to the left. */
export function keepPeerNamesInSight(editor: Editor) {
  const note = editor.view.dom
  const names = note.getElementsByClassName(
    'collaboration-carets__label',
  ) as HTMLCollectionOf<HTMLElement>
  let isPlanned = false

  function place() {
    isPlanned = false
    const edge = note.getBoundingClientRect().left + note.clientWidth - ROOM
    // All are measured before one is moved, so that the note is laid out once.
    const hidden = Array.from(
      names,
      name => name.parentElement!.getBoundingClientRect().right + name.offsetWidth - edge,
    )
    for (const [index, width] of hidden.entries())
      names[index]!.style.transform = width > 0 ? `translateX(${-Math.ceil(width)}px)` : ''
  }

  function plan() {
    if (isPlanned || names.length === 0) return
    isPlanned = true
    requestAnimationFrame(place)
  }
  editor.on('transaction', plan)
  new ResizeObserver(plan).observe(note)
}
