import {type ComponentRef, type RefObject, useLayoutEffect} from 'react'
import {View, type ViewProps} from 'react-native'

interface ListCellProps extends ViewProps {
  ref: RefObject<ComponentRef<typeof View> | null>
  index: number
}

/**
 * A windowed list hands its rows on, so after some scrolling they stand in the page in any order. This
 * keeps the keyboard and the screen reader going from top to bottom, in browsers that know how.
 */
export function ListCell({ref, index, ...rest}: ListCellProps) {
  useLayoutEffect(() => {
    const cell = ref.current as unknown as HTMLElement | null
    cell?.parentElement?.style.setProperty('reading-flow', 'source-order')
    cell?.style.setProperty('reading-order', String(index))
  }, [ref, index])
  return <View ref={ref} {...rest} />
}
