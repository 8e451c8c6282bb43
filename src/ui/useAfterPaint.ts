import {useEffect, useState} from 'react'

/** Runs as soon as the frame that is being drawn has been painted. Returns how to call it off. */
export function afterPaint(run: () => void): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined
  const frame = requestAnimationFrame(() => {
    timer = setTimeout(run)
  })
  return () => {
    cancelAnimationFrame(frame)
    clearTimeout(timer)
  }
}

/**
 * Follows `value` as soon as the frame that shows it has been painted, so that a press is answered
 * before a long list is drawn anew. `useDeferredValue` is no help there: React may break off what it
 * draws for that and come back to the old value, and a windowed list has counted its new rows by then.
 */
export function useAfterPaint<Value>(value: Value): Value {
  const [painted, setPainted] = useState(value)
  useEffect(() => afterPaint(() => setPainted(value)), [value])
  return painted
}
