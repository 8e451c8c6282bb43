import type {ComponentRef} from 'react'
import type {ScrollView} from 'react-native'

const LINE_HEIGHT = 16

/**
 * Lets a mouse wheel, which only scrolls vertically, scroll a horizontal row. At the row's end the wheel
 * scrolls the page again. Returns the cleanup.
 */
export function scrollWithWheel(row: ComponentRef<typeof ScrollView>) {
  const element = row.getScrollableNode() as unknown as HTMLElement
  const scroll = (event: WheelEvent) => {
    // Touchpads and Shift scroll horizontally by themselves; Ctrl zooms.
    if (event.deltaX !== 0 || event.shiftKey || event.ctrlKey) return
    const before = element.scrollLeft
    const isInLines = event.deltaMode === WheelEvent.DOM_DELTA_LINE
    element.scrollLeft += event.deltaY * (isInLines ? LINE_HEIGHT : 1)
    if (element.scrollLeft !== before) event.preventDefault()
  }
  element.addEventListener('wheel', scroll, {passive: false})
  return () => element.removeEventListener('wheel', scroll)
}
