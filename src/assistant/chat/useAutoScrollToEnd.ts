import {type ComponentRef, useEffect, useRef, useState} from 'react'
import type {NativeScrollEvent, NativeSyntheticEvent, ScrollView} from 'react-native'
import type {AiChatMessage} from '@/data/model/aiTypes'

/** So near the end somebody still reads the newest. */
const NEAR_THE_END = 72
/** What has just been added has to be laid out first. */
const LAYOUT_MS = 40

/** Keeps the newest message in view, unless the reader has scrolled up; then a chip tells of it. */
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
    // Each conversation begins at its end, wherever the reader was in the one before.
    isPinned.current = true
  }, [sessionId])

  const newest = messages.at(-1)
  const newestId = newest?.id
  const isOwn = newest?.role === 'user'
  useEffect(() => {
    // What grows is followed when it is laid out.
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
    /** Writing brings the conversation back to its end. */
    pin: () => {
      isPinned.current = true
      scrollToEnd(true)
    },
    onLayoutChange: () => {
      if (isPinned.current) scrollToEnd(false)
    },
    onScroll: ({nativeEvent}: NativeSyntheticEvent<NativeScrollEvent>) => {
      const {contentOffset, contentSize, layoutMeasurement} = nativeEvent
      const left = contentSize.height - layoutMeasurement.height - contentOffset.y
      const isReadingBack = contentOffset.y < lastOffset.current && left > 1
      // The answer's next words would end the movement before it has left the end.
      if (isReadingBack) clearTimeout(timer.current)
      // An answer can grow faster than the list follows it: only who scrolls back leaves the end.
      if (left < NEAR_THE_END) isPinned.current = true
      else if (isReadingBack) isPinned.current = false
      lastOffset.current = contentOffset.y
      if (isPinned.current) setHasNews(false)
    },
  }
}
