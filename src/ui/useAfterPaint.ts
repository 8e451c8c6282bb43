import {useEffect, useState} from 'react'

/**
 * Follows `value` as soon as the frame that shows it has been painted, so that a press is answered
 * before a long list is drawn anew. `useDeferredValue` is no help there: React may break off what it
 * draws for that and come back to the old value, and a windowed list has counted its new rows by then.
 */
export function useAfterPaint<Value>(value: Value): Value {
  const [painted, setPainted] = useState(value)
  useEffect(() => {
    let timer: ReturnType<typeof setTimeout> | undefined
    const frame = requestAnimationFrame(() => {
      timer = setTimeout(() => setPainted(value))
    })
    return () => {
      cancelAnimationFrame(frame)
      clearTimeout(timer)
    }
  }, [value])
  return painted
}
