import {useLayoutEffect, useRef, useState} from 'react'
import {PanResponder} from 'react-native'
import {cancelAnimation, useSharedValue, withTiming} from 'react-native-reanimated'
import {useLatestCallback} from '@/ui/useLatestCallback'
import {
  clampPage,
  dragOffset,
  firstOpenPage,
  isSwipe,
  minimumPage,
  type PagerFacts,
  pageAfterSwipe,
} from './pages'

export type GoToPage = (target: number, animate?: boolean) => void

/** Which page is shown, and where the row of pages stands for it. */
export function usePager(facts: PagerFacts, pageWidth: number) {
  const [page, setPage] = useState(() => firstOpenPage(facts))
  // A swipe may begin before the last change of page has been drawn.
  const latestPage = useRef(page)
  const translation = useSharedValue(-page * pageWidth)

  const goToPage = useLatestCallback((target: number, animate = true) => {
    const next = clampPage(facts, target)
    latestPage.current = next
    setPage(next)
    const place = -next * pageWidth
    translation.set(animate ? withTiming(place, {duration: 220}) : place)
  })

  // Before the frame is drawn: a turned phone or a decided consent must not show two half pages.
  const {flow, isAwaitingAi} = facts
  useLayoutEffect(() => {
    const now = latestPage.current
    const shown = {flow, isAwaitingAi}
    goToPage(now < minimumPage(shown) ? firstOpenPage(shown) : now, false)
  }, [flow, isAwaitingAi, pageWidth, goToPage])

  const drag = useLatestCallback((dx: number) => {
    const now = latestPage.current
    translation.set(-now * pageWidth + dragOffset(facts, now, dx))
  })
  const release = useLatestCallback((dx: number) =>
    goToPage(pageAfterSwipe(facts, latestPage.current, dx)),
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
