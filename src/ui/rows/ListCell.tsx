import type {FlashListRef} from '@shopify/flash-list'
import {type ComponentRef, type RefObject, useLayoutEffect, useRef, useState} from 'react'
import {Animated, Easing, type View, type ViewProps, type ViewStyle} from 'react-native'

interface ListCellProps extends ViewProps {
  ref: RefObject<ComponentRef<typeof View> | null>
  index: number
  /** With the place in the list, once it has one. */
  style: ViewStyle | null
}

const slide = {until: 0, duration: 0}

/** Lets the rows slide to the places that they are about to get, or jump where less motion is wanted. */
export function slideRows(
  duration: number,
  list: Pick<FlashListRef<unknown>, 'prepareForLayoutAnimationRender'> | null,
  isCalm: boolean,
): void {
  slide.until = performance.now() + duration
  slide.duration = isCalm ? 0 : duration
  // Else the list would hand the views on, and a row would come from another one's place.
  list?.prepareForLayoutAnimationRender()
}

/** What a windowed list puts each row in. A touch on a row that is moving was meant for another one. */
export function ListCell({index, style, ...rest}: ListCellProps) {
  const top = Number(style?.top ?? 0)
  const [shift] = useState(() => new Animated.Value(0))
  const last = useRef({index, top})
  const motion = useRef<Animated.CompositeAnimation>(null)
  useLayoutEffect(() => {
    const before = last.current
    last.current = {index, top}
    // Merely measured anew.
    if (index === before.index) return
    if (motion.current) {
      motion.current.stop()
      motion.current = null
      shift.setValue(0)
    }
    if (index > before.index || performance.now() >= slide.until) return
    shift.setValue(before.top - top)
    motion.current = Animated.timing(shift, {
      toValue: 0,
      duration: slide.duration,
      easing: Easing.bezier(0.42, 0, 0.58, 1),
      useNativeDriver: true,
    })
    motion.current.start()
  }, [index, top, shift])
  return (
    <Animated.View
      {...rest}
      style={[style, {transform: [{translateY: shift}]}]}
      onStartShouldSetResponderCapture={() => performance.now() < slide.until}
    />
  )
}
