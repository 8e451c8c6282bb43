import {useLayoutEffect, useRef, useState} from 'react'
import {PanResponder} from 'react-native'
import {cancelAnimation, useSharedValue, withTiming} from 'react-native-reanimated'
import {useLatestCallback} from '@/ui/useLatestCallback'
import {
  clampPage,
  getDragOffset,
  firstOpenPage,
  isSwipe,
  minimumPage,
  type PagerFacts,
  getPageAfterSwipe,
} from './pages'

export type GoToPage = (target: number, animate?: boolean) => void

/** Returns the current page, the horizontal offset of the row of pages, and the swipe handlers. */
export function usePager(facts: PagerFacts, pageWidth: number) {
  const [page, setPage] = useState(() => firstOpenPage(facts))
  // A swipe may start before the last page change has rendered.
  const latestPage = useRef(page)
  const translation = useSharedValue(-page * pageWidth)

  const goToPage = useLatestCallback((target: number, animate = true) => {
    const next = clampPage(facts, target)
    latestPage.current = next
    setPage(next)
    const offset = -next * pageWidth
    translation.set(animate ? withTiming(offset, {duration: 220}) : offset)
  })

  // In a layout effect, so that no frame shows two half pages after a rotation or the AI choice.
  const {flow, isAwaitingAi} = facts
  useLayoutEffect(() => {
    const now = latestPage.current
    const latestFacts = {flow, isAwaitingAi}
    goToPage(now < minimumPage(latestFacts) ? firstOpenPage(latestFacts) : now, false)
  }, [flow, isAwaitingAi, pageWidth, goToPage])

  const drag = useLatestCallback((dx: number) => {
    const now = latestPage.current
    translation.set(-now * pageWidth + getDragOffset(facts, now, dx))
  })
  const release = useLatestCallback((dx: number) =>
    goToPage(getPageAfterSwipe(facts, latestPage.current, dx)),
  )
  const [{panHandlers}] = useState(() =>
    PanResponder.create({
      onMoveShouldSetPanResponderCapture: (_event, {dx, dy}) => isSwipe(dx, dy),
      onPanResponderGrant: () => cancelAnimation(translation),
      onPanResponderMove: (_event, {dx}) => drag(dx),
      onPanResponderRelease: (_event, {dx}) => release(dx),
      onPanResponderTerminate: () => release(0),
    }),
  )
  return {page, goToPage, translation, panHandlers}
}
