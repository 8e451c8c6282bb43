/*
 * Checks that usePullRefresh runs one load at a time and vibrates once per drag.
 */
import {act, renderHook} from '@testing-library/react-native'
import type {NativeScrollEvent, NativeSyntheticEvent} from 'react-native'
import {haptics} from '@/platform/haptics'
import {usePullRefresh} from './usePullRefresh'

/**
 * Pulling past the top gives a negative offset, so -80 means pulled down by 80.
 */
const pulledTo = (y: number) =>
  ({nativeEvent: {contentOffset: {x: 0, y}}}) as NativeSyntheticEvent<NativeScrollEvent>

test('two pulls start one load, and a failed load ends the refresh', async () => {
  // Replaced by the promise's reject function once load runs, so the test decides when the load
  // fails.
  let fail = (_reason: Error) => {}
  const load = jest.fn(
    () =>
      new Promise<void>((_resolve, reject) => {
        fail = reject
      }),
  )
  const {result} = await renderHook(() => usePullRefresh(load))
  await act(() => {
    result.current.onRefresh()
    result.current.onRefresh()
  })
  expect(load).toHaveBeenCalledTimes(1)
  expect(result.current.refreshing).toBe(true)
  await act(async () => fail(new Error('offline')))
  expect(result.current.refreshing).toBe(false)
})

test('each drag causes one vibration when it is pulled far enough', async () => {
  const vibrate = jest.spyOn(haptics, 'selection').mockImplementation(() => {})
  const {result} = await renderHook(() => usePullRefresh(async () => {}))
  const {onPullBegin, onPullScroll, onPullEnd} = result.current
  // No drag has begun, so this must not vibrate.
  onPullScroll(pulledTo(-80))
  for (const drag of [1, 2]) {
    onPullBegin()
    // The threshold is 52: -51 does nothing, -52 vibrates, and -60 and -90 are ignored until the
    // next drag begins.
    for (const y of [-20, -51, -52, -60, -90]) onPullScroll(pulledTo(y))
    onPullEnd()
    expect(vibrate).toHaveBeenCalledTimes(drag)
  }
})
