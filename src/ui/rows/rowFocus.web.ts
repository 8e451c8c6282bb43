import {type ComponentRef, useLayoutEffect, useRef} from 'react'
import type {View} from 'react-native'

const CELL_SELECTOR = '[data-row-index]'
const getCellIndex = (cell: HTMLElement) => Number(cell.dataset.rowIndex)

/** Focuses the row now at this index, or the last one before it. */
function focusRowAt(list: Element, index: number, control: string) {
  const cells = [...list.querySelectorAll<HTMLElement>(CELL_SELECTOR)]
    .filter(cell => cell.querySelector(control))
    .sort((a, b) => getCellIndex(a) - getCellIndex(b))
  const next = cells.find(cell => getCellIndex(cell) >= index) ?? cells.at(-1)
  next?.querySelector<HTMLElement>(control)?.focus({preventScroll: true})
}

function restoreRowFocus(row: HTMLElement, control: string) {
  const cell = row.closest<HTMLElement>(CELL_SELECTOR)
  const list = cell?.parentElement
  if (!list || !cell.contains(document.activeElement)) return
  const index = getCellIndex(cell)
  // The following rows move up in the next frame.
  requestAnimationFrame(() => {
    const focused = document.activeElement
    if (focused === document.body || cell.contains(focused)) focusRowAt(list, index, control)
  })
}

/**
 * Keeps the keyboard focus at its position in a virtualized list. When a row is removed, the list reuses
 * its view for a distant record, and the focus would move there with it. Attach the returned ref to a view
 * inside the row. `control` is the selector of the element to focus in a row.
 */
export function useRowFocus(recordId: string, control = '[role="checkbox"]') {
  const row = useRef<ComponentRef<typeof View>>(null)
  useLayoutEffect(() => {
    const view = row.current as unknown as HTMLElement | null
    return () => {
      if (view) restoreRowFocus(view, control)
    }
  }, [recordId, control])
  return row
}
