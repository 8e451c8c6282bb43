import type {Editor} from '@tiptap/core'
import {CollaborationCaret} from '@tiptap/extension-collaboration-caret'

/** Other users' cursors. Hidden from screen readers, which would read the names as words of the note. */
export const PeerCaret = CollaborationCaret.extend({
  addOptions() {
    const options = this.parent!()
    return {
      ...options,
      render(user) {
        const caret = options.render(user)
        caret.setAttribute('aria-hidden', 'true')
        return caret
      },
    }
  },
})

/** Space between a name and the note's edge, in pixels. */
const MARGIN = 4

/**
 * Keeps the names at other users' cursors visible. A name is to the right of its cursor, and moves to the left if the
 * note's edge would cut it off.
 */
export function keepPeerNamesVisible(editor: Editor) {
  const note = editor.view.dom
  const names = note.getElementsByClassName(
    'collaboration-carets__label',
  ) as HTMLCollectionOf<HTMLElement>
  let isScheduled = false

  function updatePositions() {
    isScheduled = false
    const edge = note.getBoundingClientRect().left + note.clientWidth - MARGIN
    // Measure all names before moving any, so that the browser computes the layout only once.
    const overflows = Array.from(
      names,
      name => name.parentElement!.getBoundingClientRect().right + name.offsetWidth - edge,
    )
    for (const [index, width] of overflows.entries())
      names[index]!.style.transform = width > 0 ? `translateX(${-Math.ceil(width)}px)` : ''
  }

  function scheduleUpdate() {
    if (isScheduled || names.length === 0) return
    isScheduled = true
    requestAnimationFrame(updatePositions)
  }
  editor.on('transaction', scheduleUpdate)
  new ResizeObserver(scheduleUpdate).observe(note)
}
