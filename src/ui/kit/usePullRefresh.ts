import {useCallback, useRef, useState} from 'react'
import type {NativeScrollEvent, NativeSyntheticEvent} from 'react-native'
import {haptics} from '@/platform/haptics'

/** How far past its top the content has to be pulled for the finger to feel it. */
const PULL_DISTANCE = 52

/** Pulling a tab's screen down reloads it. `load` itself reports what goes wrong. */
export function usePullRefresh(load: () => Promise<unknown>) {
  const [refreshing, setRefreshing] = useState(false)
  // Two pulls may come before the first one is drawn.
  const loading = useRef(false)
  const pull = useRef({dragging: false, felt: false})

  const onRefresh = useCallback(() => {
    if (loading.current) return
    loading.current = true
    haptics.lightImpact()
    setRefreshing(true)
    const finish = () => {
      loading.current = false
      setRefreshing(false)
    }
    load().then(finish, finish)
  }, [load])

  // A scroll view that gets new handlers in the middle of a drag would lose its place.
  const onPullBegin = useCallback(() => {
    pull.current = {dragging: true, felt: false}
  }, [])
  const onPullEnd = useCallback(() => {
    pull.current = {dragging: false, felt: false}
  }, [])
  const onPullScroll = useCallback((event: NativeSyntheticEvent<NativeScrollEvent>) => {
    const {dragging, felt} = pull.current
    if (!dragging || felt || event.nativeEvent.contentOffset.y > -PULL_DISTANCE) return
    pull.current.felt = true
    haptics.selection()
  }, [])

  return {refreshing, onRefresh, onPullBegin, onPullEnd, onPullScroll}
}
