import type {ComponentRef} from 'react'
import type {ScrollView} from 'react-native'

const LINE_HEIGHT = 16

/** Space between a focused item and the row's edge, with room for the focus ring. */
const FOCUS_MARGIN = 16

/**
 * Lets a mouse wheel, which only scrolls vertically, scroll a horizontal row. At the row's end the wheel
 * scrolls the page again. Also scrolls an item fully into view when it is focused with the keyboard, because browsers
 * leave it where it is if any part is visible. Returns the cleanup.
 */
export function enableRowScrolling(row: ComponentRef<typeof ScrollView>) {
  const element = row.getScrollableNode() as unknown as HTMLElement
  const scroll = (event: WheelEvent) => {
    // Touchpads and Shift scroll horizontally by themselves; Ctrl zooms.
    if (event.deltaX !== 0 || event.shiftKey || event.ctrlKey) return
    const before = element.scrollLeft
    const isInLines = event.deltaMode === WheelEvent.DOM_DELTA_LINE
    element.scrollLeft += event.deltaY * (isInLines ? LINE_HEIGHT : 1)
    if (element.scrollLeft !== before) event.preventDefault()
  }
  const showFocused = ({target}: FocusEvent) => {
    const item = target as HTMLElement
    // A pressed item must not move away from the pointer.
    if (item.matches(':focus-visible')) item.scrollIntoView({block: 'nearest', inline: 'nearest'})
  }
  element.style.scrollPaddingInline = `${FOCUS_MARGIN}px`
  element.addEventListener('wheel', scroll, {passive: false})
  element.addEventListener('focusin', showFocused)
  return () => {
    element.removeEventListener('wheel', scroll)
    element.removeEventListener('focusin', showFocused)
  }
}
