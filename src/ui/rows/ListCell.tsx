import type {FlashListRef} from '@shopify/flash-list'
import {type ComponentRef, type RefObject, useLayoutEffect, useRef, useState} from 'react'
import {Animated, Easing, type View, type ViewProps, type ViewStyle} from 'react-native'

interface ListCellProps extends ViewProps {
  ref: RefObject<ComponentRef<typeof View> | null>
  index: number
  /** Contains the position in the list. Null before the first layout. */
  style: ViewStyle | null
}

const slideAnimation = {endsAt: 0, duration: 0}

/** Animates the rows to their positions in the next layout. With reduced motion they jump. */
export function slideRows(
  duration: number,
  list: Pick<FlashListRef<unknown>, 'prepareForLayoutAnimationRender'> | null,
  hasReducedMotion: boolean,
): void {
  slideAnimation.endsAt = performance.now() + duration
  slideAnimation.duration = hasReducedMotion ? 0 : duration
  // Otherwise FlashList reuses the views for other rows, and a row would slide from another row's position.
  list?.prepareForLayoutAnimationRender()
}

/**
 * The container of each row in a virtualized list. It ignores touches while rows are sliding, since they
 * were meant for another row.
 */
export function ListCell({index, style, ...rest}: ListCellProps) {
  const top = Number(style?.top ?? 0)
  const [offset] = useState(() => new Animated.Value(0))
  const last = useRef({index, top})
  const animation = useRef<Animated.CompositeAnimation>(null)
  useLayoutEffect(() => {
    const before = last.current
    last.current = {index, top}
    // The row was only measured again.
    if (index === before.index) return
    if (animation.current) {
      animation.current.stop()
      animation.current = null
      offset.setValue(0)
    }
    if (index > before.index || performance.now() >= slideAnimation.endsAt) return
    offset.setValue(before.top - top)
    animation.current = Animated.timing(offset, {
      toValue: 0,
      duration: slideAnimation.duration,
      easing: Easing.bezier(0.42, 0, 0.58, 1),
      useNativeDriver: true,
    })
    animation.current.start()
  }, [index, top, offset])
  return (
    <Animated.View
      {...rest}
      style={[style, {transform: [{translateY: offset}]}]}
      onStartShouldSetResponderCapture={() => performance.now() < slideAnimation.endsAt}
    />
  )
}
