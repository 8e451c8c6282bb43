import {useCallback, useRef, useState} from 'react'
import type {NativeScrollEvent, NativeSyntheticEvent} from 'react-native'
import {haptics} from '@/platform/haptics'

/** Distance past the top, in pixels, at which the phone vibrates. */
const PULL_DISTANCE = 52

/** Pull-to-refresh for a tab's screen. `load` must report its own errors. */
export function usePullRefresh(load: () => Promise<unknown>) {
  const [refreshing, setRefreshing] = useState(false)
  // Also a ref, because two pulls can happen before the next render.
  const loading = useRef(false)
  const pull = useRef({dragging: false, hasVibrated: false})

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

  // These handlers are stable, because a scroll view whose handlers change during a drag loses its
  // position.
  const onPullBegin = useCallback(() => {
    pull.current = {dragging: true, hasVibrated: false}
  }, [])
  const onPullEnd = useCallback(() => {
    pull.current = {dragging: false, hasVibrated: false}
  }, [])
  const onPullScroll = useCallback((event: NativeSyntheticEvent<NativeScrollEvent>) => {
    const {dragging, hasVibrated} = pull.current
    if (!dragging || hasVibrated || event.nativeEvent.contentOffset.y > -PULL_DISTANCE) return
    pull.current.hasVibrated = true
    haptics.selection()
  }, [])

  return {refreshing, onRefresh, onPullBegin, onPullEnd, onPullScroll}
}
