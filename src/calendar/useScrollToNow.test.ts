import {act, renderHook} from '@testing-library/react-native'
import type {LayoutRectangle} from 'react-native'
import type {CalendarScreenModel} from './useCalendarScreen'
import {useScrollToNow} from './useScrollToNow'

const at = (selectedDate: Date) =>
  ({state: {view: 'day', selectedDate}, items: []}) as unknown as CalendarScreenModel

test('the first layout and another selected day scroll to now, but later layouts don’t', async () => {
  jest.useFakeTimers({now: new Date(2025, 2, 10, 12)})
  const {result, rerender} = await renderHook(useScrollToNow, {
    initialProps: at(new Date(2025, 2, 11)),
  })
  const scrollTo = jest.fn()
  result.current.scroll.current = {scrollTo} as never
  const countScrolls = async (step: () => unknown) => {
    scrollTo.mockClear()
    await step()
    await act(async () => jest.advanceTimersByTime(500))
    return scrollTo.mock.calls.length
  }
  const layOut = async () => result.current.onTimelineLayout({y: 40} as LayoutRectangle)
  await countScrolls(() => rerender(at(new Date(2025, 2, 10))))
  expect(await countScrolls(layOut)).toBe(1)
  expect(await countScrolls(layOut)).toBe(0)
  await countScrolls(() => rerender(at(new Date(2025, 2, 11))))
  expect(await countScrolls(() => rerender(at(new Date(2025, 2, 10))))).toBe(1)
  jest.useRealTimers()
})
