import type {FlashListRef} from '@shopify/flash-list'
import {useLayoutEffect, useRef, useState} from 'react'
import {useReducedMotion} from 'react-native-reanimated'
import {slideRows} from './ListCell'

const ROWS_MOVE_MS = 250

interface Row {
  key: string
}

/** Completing a task removes at most its row and the group's heading. */
const MAX_REMOVED_ROWS = 2

/**
 * Returns whether the difference is a removed row, so that the rows below move up. Another tab or search
 * changes far more rows.
 */
export function isRowRemoval(before: readonly Row[], after: readonly Row[]): boolean {
  const gap = before.findIndex(({key}, index) => key !== after[index]?.key)
  const next = after[gap]
  return (
    next !== undefined &&
    before.slice(gap + 1, gap + 1 + MAX_REMOVED_ROWS).some(({key}) => key === next.key)
  )
}

/** Returns the rows to render. After a removal, it first prepares the list to animate the remaining rows. */
export function useAnimatedRowRemoval<R extends Row>(rows: readonly R[]) {
  const list = useRef<FlashListRef<R>>(null)
  const reducedMotion = useReducedMotion()
  const [renderedRows, setRenderedRows] = useState(rows)
  const isRemoving = rows !== renderedRows && isRowRemoval(renderedRows, rows)
  if (rows !== renderedRows && !isRemoving) setRenderedRows(rows)
  useLayoutEffect(() => {
    if (!isRemoving) return
    slideRows(ROWS_MOVE_MS, list.current, reducedMotion)
    setRenderedRows(rows)
  }, [isRemoving, rows, reducedMotion])
  return {list, rows: isRemoving ? renderedRows : rows}
}
