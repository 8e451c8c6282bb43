import type {FlashListRef} from '@shopify/flash-list'
import {useLayoutEffect, useRef, useState} from 'react'
import {useReducedMotion} from 'react-native-reanimated'
import {slideRows} from './ListCell'

const ROWS_MOVE_MS = 250

interface Row {
  key: string
}

/** A row with its heading: what a tick can take out at most. */
const MOST_ROWS_LOST = 2

/** Whether a row has left its place to the ones below it. Another tab or search changes far more. */
export function isRowRemoval(before: readonly Row[], after: readonly Row[]): boolean {
  const gap = before.findIndex(({key}, index) => key !== after[index]?.key)
  const next = after[gap]
  return (
    next !== undefined &&
    before.slice(gap + 1, gap + 1 + MOST_ROWS_LOST).some(({key}) => key === next.key)
  )
}

/** The rows to draw. When one has gone, the list first gets ready to let the others slide. */
export function useAnimatedRowRemoval<R extends Row>(rows: readonly R[]) {
  const list = useRef<FlashListRef<R>>(null)
  const reducedMotion = useReducedMotion()
  const [drawn, setDrawn] = useState(rows)
  const isClosing = rows !== drawn && isRowRemoval(drawn, rows)
  if (rows !== drawn && !isClosing) setDrawn(rows)
  useLayoutEffect(() => {
    if (!isClosing) return
    slideRows(ROWS_MOVE_MS, list.current, reducedMotion)
    setDrawn(rows)
  }, [isClosing, rows, reducedMotion])
  return {list, rows: isClosing ? drawn : rows}
}
