import {type ComponentRef, type RefObject, useLayoutEffect, useRef} from 'react'
import {View, type ViewProps} from 'react-native'
import {suppressClickAfterDrag} from './rowGestures'
import {useLatestCallback} from '../useLatestCallback'

interface ListCellProps extends ViewProps {
  ref: RefObject<ComponentRef<typeof View> | null>
  index: number
}

const slide = {until: 0, duration: 0}

/** Lets the rows slide to the places that they are about to get. */
export function slideRows(duration: number, _list: unknown, _isCalm: boolean): void {
  slide.until = performance.now() + duration
  slide.duration = duration
}

const knowsReadingOrder = CSS.supports('reading-flow', 'source-order')
const ORDER_AFTER_MS = 200
const ordering = new WeakMap<HTMLElement, ReturnType<typeof setTimeout>>()
let namedCells = 0

/** Gives a screen reader the rows from top to bottom, once the list has come to rest. */
function orderForScreenReader(list: HTMLElement) {
  clearTimeout(ordering.get(list))
  const order = () => {
    const cells = [...list.querySelectorAll<HTMLElement>(':scope > [data-place]')]
    cells.sort((a, b) => Number(a.dataset.place) - Number(b.dataset.place))
    for (const cell of cells) cell.id ||= `list-cell-${(namedCells += 1)}`
    list.setAttribute('aria-owns', cells.map(({id}) => id).join(' '))
  }
  ordering.set(list, setTimeout(order, ORDER_AFTER_MS))
}

/**
 * A windowed list hands its rows on, so after some scrolling they stand in the page in any order. This
 * keeps the screen reader going from top to bottom, and the keyboard too, in browsers that know how.
 */
export function ListCell({ref, index, onLayout, ...rest}: ListCellProps) {
  const last = useRef({index, top: ''})
  useLayoutEffect(() => {
    const cell = ref.current as unknown as HTMLElement | null
    const list = cell?.parentElement
    cell?.setAttribute('data-place', String(index))
    if (knowsReadingOrder) {
      list?.style.setProperty('reading-flow', 'source-order')
      cell?.style.setProperty('reading-order', String(index))
    }
    // Some screen readers don't follow the order that is given to the keyboard.
    if (list) orderForScreenReader(list)
    // The view of the row that has gone is handed on to one further down, which is just there.
    const movesUp = index < last.current.index && performance.now() < slide.until
    return cell && movesUp ? slideFrom(cell, last.current.top) : undefined
  }, [ref, index])
  useLayoutEffect(() => {
    const cell = ref.current as unknown as HTMLElement | null
    last.current = {index, top: cell?.style.top ?? ''}
  })
  // A browser measures late. The row may have moved up or gone by then, and the list fails when it is
  // told the size of a place that it no longer has.
  const measured = useLatestCallback<Parameters<NonNullable<typeof onLayout>>, void>(event => {
    if (ref.current) onLayout?.(event)
  })
  return <View ref={ref} onLayout={measured} {...rest} />
}

function slideFrom(cell: HTMLElement, top: string) {
  const isCalm = matchMedia('(prefers-reduced-motion: reduce)').matches
  const motion = cell.animate(isCalm ? null : [{top}, {}], {
    duration: slide.duration,
    easing: 'ease-in-out',
  })
  // Drawing the list anew may take longer than the motion.
  motion.pause()
  const start = requestAnimationFrame(() => motion.play())
  // A press on a row that is moving was meant for another one.
  const moving = new AbortController()
  const dropPress = (event: PointerEvent) => {
    event.stopPropagation()
    suppressClickAfterDrag()
  }
  cell.addEventListener('pointerdown', dropPress, {capture: true, signal: moving.signal})
  motion.onfinish = () => moving.abort()
  return () => {
    cancelAnimationFrame(start)
    motion.cancel()
    moving.abort()
  }
}
