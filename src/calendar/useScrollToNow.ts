import {type ComponentRef, useEffect, useLayoutEffect, useRef} from 'react'
import type {LayoutRectangle, ScrollView} from 'react-native'
import {useLatestCallback} from '@/ui/useLatestCallback'
import {getDayTimeline, layOutTimelineCards} from './dayTimeline'
import {useTimelineScale} from './MobileDayTimeline'
import type {CalendarScreenModel} from './useCalendarScreen'

/** Distance of the current time from the top of the body after scrolling. */
const NOW_BELOW_TOP = 180
const SCROLL_AFTER_MS = 120

/** Scrolls to the current time whenever today is opened, and to the first card of any other day. */
export function useScrollToNow({
  state: {view, selectedDate},
  items,
}: Pick<CalendarScreenModel, 'state' | 'items'>) {
  const scroll = useRef<ComponentRef<typeof ScrollView>>(null)
  const hoursTop = useRef<number>(null)
  const scale = useTimelineScale()
  const scrollToHour = (top: number) =>
    scroll.current?.scrollTo({
      y: Math.max(0, (hoursTop.current ?? 0) + top * scale - NOW_BELOW_TOP),
    })
  const showDay = useLatestCallback(() => {
    if (view === 'month') return
    const {above, timed, endHour, nowTop} = getDayTimeline(items, selectedDate, new Date())
    const [first] = layOutTimelineCards(timed, endHour)
    if (nowTop !== null) scrollToHour(nowTop)
    else if (above.length > 0) scroll.current?.scrollTo({y: 0})
    else if (first) scrollToHour(first.top)
  })
  // The scroll position of a day can be below the end of the month view, which is shorter.
  useLayoutEffect(() => {
    if (view === 'month') scroll.current?.scrollTo({y: 0, animated: false})
  }, [view])
  const day = selectedDate.getTime()
  useEffect(() => {
    const timer = setTimeout(showDay, SCROLL_AFTER_MS)
    return () => clearTimeout(timer)
  }, [day, view, showDay])
  const onTimelineLayout = useLatestCallback(({y}: LayoutRectangle) => {
    const isFirst = hoursTop.current === null
    hoursTop.current = y
    // Later layouts only add hours, for an event in the evening that must stay visible.
    if (isFirst) requestAnimationFrame(showDay)
  })
  return {scroll, onTimelineLayout}
}
