import {useEffect, useState} from 'react'

/** Calls `run` after the current frame has been painted. Returns a function that cancels it. */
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
 * Returns `value` one paint later, so that a press is visible before a long list rerenders.
 * `useDeferredValue` doesn't work here: React may discard that render and return to the old value, but
 * FlashList has already stored the new rows.
 */
export function useAfterPaint<Value>(value: Value): Value {
  const [painted, setPainted] = useState(value)
  useEffect(() => afterPaint(() => setPainted(value)), [value])
  return painted
}
