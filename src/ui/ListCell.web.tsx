import {type ComponentRef, type RefObject, useLayoutEffect} from 'react'
import {View, type ViewProps} from 'react-native'
import {useLatestCallback} from './useLatestCallback'

interface ListCellProps extends ViewProps {
  ref: RefObject<ComponentRef<typeof View> | null>
  index: number
}

/**
 * A windowed list hands its rows on, so after some scrolling they stand in the page in any order. This
 * keeps the keyboard and the screen reader going from top to bottom, in browsers that know how.
 */
export function ListCell({ref, index, onLayout, ...rest}: ListCellProps) {
  useLayoutEffect(() => {
    const cell = ref.current as unknown as HTMLElement | null
    cell?.parentElement?.style.setProperty('reading-flow', 'source-order')
    cell?.style.setProperty('reading-order', String(index))
    cell?.setAttribute('data-place', String(index))
  }, [ref, index])
  // A browser measures late. The row may have moved up or gone by then, and the list fails when it is
  // told the size of a place that it no longer has.
  const measured = useLatestCallback<Parameters<NonNullable<typeof onLayout>>, void>(event => {
    if (ref.current) onLayout?.(event)
  })
  return <View ref={ref} onLayout={measured} {...rest} />
}
