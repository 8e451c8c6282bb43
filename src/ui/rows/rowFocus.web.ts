import {type ComponentRef, useLayoutEffect, useRef} from 'react'
import type {View} from 'react-native'

const PLACE = '[data-place]'
const placeOf = (cell: HTMLElement) => Number(cell.dataset.place)

/** To the row that has moved up, or the last one above. */
function focusRowAt(list: Element, place: number, control: string) {
  const cells = [...list.querySelectorAll<HTMLElement>(PLACE)]
    .filter(cell => cell.querySelector(control))
    .sort((a, b) => placeOf(a) - placeOf(b))
  const next = cells.find(cell => placeOf(cell) >= place) ?? cells.at(-1)
  next?.querySelector<HTMLElement>(control)?.focus({preventScroll: true})
}

function keepPlace(row: HTMLElement, control: string) {
  const cell = row.closest<HTMLElement>(PLACE)
  const list = cell?.parentElement
  if (!list || !cell.contains(document.activeElement)) return
  const place = placeOf(cell)
  // The other rows haven't moved up yet.
  requestAnimationFrame(() => {
    const focused = document.activeElement
    if (focused === document.body || cell.contains(focused)) focusRowAt(list, place, control)
  })
}

/**
 * A windowed list hands the view of a row that has gone to another record, far away, and the keyboard's
 * focus with it: the next key would change something that nobody is looking at. Give the returned ref
 * to a view of the row, and the focus stays where it was in the list. `control` finds what a row is
 * reached by.
 */
export function useRowFocus(recordId: string, control = '[role="checkbox"]') {
  const row = useRef<ComponentRef<typeof View>>(null)
  useLayoutEffect(() => {
    const view = row.current as unknown as HTMLElement | null
    return () => {
      if (view) keepPlace(view, control)
    }
  }, [recordId, control])
  return row
}
