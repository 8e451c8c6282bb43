/*
 * Moves and stretches a tab indicator between measured tab positions. Tabs report their layouts
 * through `measure`, which stores them in state; an effect then starts springs towards the active
 * tab's layout, and the animated style turns the shared values into a size and transform. Until
 * the active tab has been measured, nothing moves and the indicator stays transparent.
 */
import {useEffect, useRef, useState} from 'react'
import type {LayoutRectangle} from 'react-native'
import {
  Easing,
  interpolate,
  useAnimatedStyle,
  useSharedValue,
  withSequence,
  withSpring,
  withTiming,
} from 'react-native-reanimated'

const SPRING = {damping: 17, mass: 0.78, stiffness: 285, overshootClamping: false}
const PUSH = {duration: 50, easing: Easing.bezier(0.22, 1, 0.36, 1)}
const RELEASE = {duration: 260, easing: Easing.bezier(0.16, 1, 0.3, 1)}

/**
 * Ignores differences under half a pixel, so that rounding in layout doesn't restart the
 * animation.
 */
const hasMoved = (last: LayoutRectangle | undefined, next: LayoutRectangle) =>
  !last ||
  (['x', 'y', 'width', 'height'] as const).some(side => Math.abs(last[side] - next[side]) >= 0.5)

/**
 * The animated indicator behind the active tab. `tabProgress` is its position as a tab index, fractional
 * during the animation. `skipsFirstAnimation` skips the animation when the tabs first appear.
 */
export function useTabIndicator<Tab extends string>(
  tabs: readonly Tab[],
  current: Tab,
  skipsFirstAnimation = false,
) {
  // An unknown tab counts as index 0, but it has no layout, so the effect leaves the indicator
  // where it is.
  const activeIndex = Math.max(0, tabs.indexOf(current))
  const [layouts, setLayouts] = useState<Partial<Record<Tab, LayoutRectangle>>>({})
  const target = layouts[current]
  const previousIndex = useRef(activeIndex)
  // When true from the start, the first layout is animated as well, from x 0 and width 0.
  const hasPosition = useRef(!skipsFirstAnimation)
  const tabProgress = useSharedValue(activeIndex)
  const direction = useSharedValue(0)
  const impulse = useSharedValue(0)
  const x = useSharedValue(0)
  const width = useSharedValue(0)

  // Also runs when any tab's layout changes, since that can move the active tab.
  useEffect(() => {
    if (!target) return
    // 1 when moving to a later tab, -1 to an earlier one, and 0 when only a layout changed, which
    // gives the springs no initial velocity.
    const sign = Math.sign(activeIndex - previousIndex.current)
    previousIndex.current = activeIndex
    if (!hasPosition.current) {
      hasPosition.current = true
      tabProgress.set(activeIndex)
      x.set(target.x)
      width.set(target.width)
      return
    }
    direction.set(sign)
    impulse.set(0)
    impulse.set(withSequence(withTiming(1, PUSH), withTiming(0, RELEASE)))
    const pushed = {...SPRING, velocity: sign * 5.2}
    tabProgress.set(withSpring(activeIndex, pushed))
    x.set(withSpring(target.x, pushed))
    width.set(withSpring(target.width, SPRING))
  }, [activeIndex, layouts, target, direction, impulse, tabProgress, x, width])

  const indicatorStyle = useAnimatedStyle(() => {
    const push = impulse.get()
    const sign = direction.get()
    const tabWidth = width.get()
    // Distance from the active tab, capped at 1 so that a jump over several tabs scales no more
    // than a single step.
    const distance = Math.min(Math.abs(tabProgress.get() - activeIndex), 1)
    // At full push, a tab 80 wide stretches by 14.4; from a width of 100 the cap of 18 applies.
    // When moving left, the same amount is subtracted from the offset, so the extra width grows on
    // the leading side.
    const stretch = push * Math.min(18, tabWidth * 0.18)
    return {
      width: tabWidth + stretch,
      opacity: tabWidth > 0 ? 1 : 0,
      transform: [
        {translateX: x.get() - (sign < 0 ? stretch : 0) + push * sign * 5},
        {scaleX: interpolate(distance, [0, 0.7, 1], [1, 1.035, 1.015])},
        {scaleY: 1 - 0.035 * push},
      ],
    }
  })
  const measure = (tab: Tab, next: LayoutRectangle) => {
    // Hidden screens report a width of 0, so keep the last layout.
    if (next.width === 0) return
    // Returning the same object when nothing moved avoids a render and a new run of the effect.
    setLayouts(last => (hasMoved(last[tab], next) ? {...last, [tab]: next} : last))
  }
  return {tabProgress, indicatorStyle, measure}
}
