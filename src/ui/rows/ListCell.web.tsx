import {type ComponentRef, type RefObject, useLayoutEffect, useRef} from 'react'
import {View, type ViewProps} from 'react-native'
import {suppressClickAfterDrag} from './rowGestures'
import {useLatestCallback} from '../useLatestCallback'

interface ListCellProps extends ViewProps {
  ref: RefObject<ComponentRef<typeof View> | null>
  index: number
}

const slideAnimation = {endsAt: 0, duration: 0}

/** Animates the rows to their positions in the next layout. */
export function slideRows(duration: number, _list: unknown, _hasReducedMotion: boolean): void {
  slideAnimation.endsAt = performance.now() + duration
  slideAnimation.duration = duration
}

const supportsReadingFlow = CSS.supports('reading-flow', 'source-order')
const ORDER_DELAY_MS = 200
const orderTimers = new WeakMap<HTMLElement, ReturnType<typeof setTimeout>>()
let lastCellId = 0

/**
 * Sets `aria-owns`, so that screen readers read the rows from top to bottom. Debounced until scrolling has
 * stopped.
 */
function orderForScreenReader(list: HTMLElement) {
  clearTimeout(orderTimers.get(list))
  const order = () => {
    const cells = [...list.querySelectorAll<HTMLElement>(':scope > [data-row-index]')]
    cells.sort((a, b) => Number(a.dataset.rowIndex) - Number(b.dataset.rowIndex))
    for (const cell of cells) cell.id ||= `list-cell-${(lastCellId += 1)}`
    list.setAttribute('aria-owns', cells.map(({id}) => id).join(' '))
  }
  orderTimers.set(list, setTimeout(order, ORDER_DELAY_MS))
}

/**
 * The container of each row in a virtualized list. The list reuses row elements, so their order in the DOM
 * becomes arbitrary. This component restores the order for screen readers, and for keyboards in browsers
 * with `reading-flow`.
 */
export function ListCell({ref, index, onLayout, ...rest}: ListCellProps) {
  const last = useRef({index, top: ''})
  useLayoutEffect(() => {
    const cell = ref.current as unknown as HTMLElement | null
    const list = cell?.parentElement
    cell?.setAttribute('data-row-index', String(index))
    if (supportsReadingFlow) {
      list?.style.setProperty('reading-flow', 'source-order')
      cell?.style.setProperty('reading-order', String(index))
    }
    // Some screen readers ignore `reading-flow`.
    if (list) orderForScreenReader(list)
    // Rows only slide up. A removed row's element is reused further down, where it must appear at once.
    const movesUp = index < last.current.index && performance.now() < slideAnimation.endsAt
    return cell && movesUp ? slideFrom(cell, last.current.top) : undefined
  }, [ref, index])
  useLayoutEffect(() => {
    const cell = ref.current as unknown as HTMLElement | null
    last.current = {index, top: cell?.style.top ?? ''}
  })
  // Browsers report sizes late, when the row may have moved or been removed. FlashList throws on a size for
  // an index that no longer exists.
  const handleLayout = useLatestCallback<Parameters<NonNullable<typeof onLayout>>, void>(event => {
    if (ref.current) onLayout?.(event)
  })
  return <View ref={ref} onLayout={handleLayout} {...rest} />
}

function slideFrom(cell: HTMLElement, top: string) {
  const hasReducedMotion = matchMedia('(prefers-reduced-motion: reduce)').matches
  const animation = cell.animate(hasReducedMotion ? null : [{top}, {}], {
    duration: slideAnimation.duration,
    easing: 'ease-in-out',
  })
  // Starts in the next frame, because rendering the list may take longer than the animation.
  animation.pause()
  const start = requestAnimationFrame(() => animation.play())
  // Ignores presses on a sliding row, since they were meant for another row.
  const moving = new AbortController()
  const dropPress = (event: PointerEvent) => {
    event.stopPropagation()
    suppressClickAfterDrag()
  }
  cell.addEventListener('pointerdown', dropPress, {capture: true, signal: moving.signal})
  animation.onfinish = () => moving.abort()
  return () => {
    cancelAnimationFrame(start)
    animation.cancel()
    moving.abort()
  }
}
