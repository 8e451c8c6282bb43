import {type ComponentRef, useEffect, useRef, useState} from 'react'
import type {NativeScrollEvent, NativeSyntheticEvent, ScrollView} from 'react-native'
import type {AiChatMessage} from '@/data/model/aiTypes'

/** Within this distance from the end, the list follows new messages. */
const NEAR_THE_END = 72
/** Time for new messages to be laid out. */
const LAYOUT_MS = 40

/**
 * Keeps the newest message in view unless the user has scrolled up. In that case, `hasNews` tells
 * that there is a new one.
 */
export function useAutoScrollToEnd(messages: readonly AiChatMessage[], sessionId?: string | null) {
  const list = useRef<ComponentRef<typeof ScrollView>>(null)
  const isPinned = useRef(true)
  const lastOffset = useRef(0)
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined)
  const [hasNews, setHasNews] = useState(false)
  useEffect(() => () => clearTimeout(timer.current), [])

  const scrollToEnd = (animated: boolean) => {
    clearTimeout(timer.current)
    timer.current = setTimeout(() => list.current?.scrollToEnd({animated}), LAYOUT_MS)
  }

  useEffect(() => {
    // Each conversation opens at its end, whatever the last scroll position was.
    isPinned.current = true
  }, [sessionId])

  const newest = messages.at(-1)
  const newestId = newest?.id
  const isOwn = newest?.role === 'user'
  useEffect(() => {
    // A message that grows is followed by `onLayoutChange`.
    if (newestId === undefined) isPinned.current = true
    else if (isOwn || isPinned.current) scrollToEnd(true)
  }, [newestId, isOwn])
  useEffect(() => {
    setHasNews(newestId !== undefined && !isOwn && !isPinned.current)
  }, [messages, newestId, isOwn])

  return {
    list,
    hasNews,
    showNewest: () => scrollToEnd(true),
    /** Scrolls to the end, called when the user starts typing. */
    pin: () => {
      isPinned.current = true
      scrollToEnd(true)
    },
    onLayoutChange: () => {
      if (isPinned.current) scrollToEnd(false)
    },
    onScroll: ({nativeEvent}: NativeSyntheticEvent<NativeScrollEvent>) => {
      const {contentOffset, contentSize, layoutMeasurement} = nativeEvent
      const distanceToEnd = contentSize.height - layoutMeasurement.height - contentOffset.y
      const isScrollingUp = contentOffset.y < lastOffset.current && distanceToEnd > 1
      // Cancel a pending scroll to the end, which would interrupt the user's scrolling.
      if (isScrollingUp) clearTimeout(timer.current)
      // A growing answer also increases the distance to the end, so only scrolling up unpins the
      // list.
      if (distanceToEnd < NEAR_THE_END) isPinned.current = true
      else if (isScrollingUp) isPinned.current = false
      lastOffset.current = contentOffset.y
      if (isPinned.current) setHasNews(false)
    },
  }
}
