import {act, renderHook} from '@testing-library/react-native'
import type {NativeScrollEvent, NativeSyntheticEvent} from 'react-native'
import type {AiChatMessage} from '@/data/model/aiTypes'
import {useAutoScrollToEnd} from './useAutoScrollToEnd'

beforeEach(() => jest.useFakeTimers())
afterEach(() => jest.useRealTimers())

const messages = (session: string, ...roles: string[]) =>
  roles.map((role, place) => ({id: session + place, role, content: ''}) as AiChatMessage)

/** A scroll event in a list of 1000 points, of which 400 are visible. */
const scrolledTo = (y: number) =>
  ({
    nativeEvent: {
      contentOffset: {x: 0, y},
      contentSize: {width: 0, height: 1000},
      layoutMeasurement: {width: 0, height: 400},
    },
  }) as NativeSyntheticEvent<NativeScrollEvent>

async function show() {
  const scrolls: boolean[] = []
  const {result, rerender} = await renderHook(
    ({id, list}: {id: string; list: AiChatMessage[]}) => useAutoScrollToEnd(list, id),
    {initialProps: {id: 'kitchen', list: messages('kitchen', 'user', 'assistant')}},
  )
  result.current.list.current = {
    scrollToEnd: ({animated}: {animated: boolean}) => scrolls.push(animated),
  } as never
  const settle = () => act(async () => jest.advanceTimersByTime(100))
  await settle()
  const scrollUp = () =>
    act(async () => {
      result.current.onScroll(scrolledTo(600))
      result.current.onScroll(scrolledTo(300))
    })
  return {
    scrollUp,
    hasNews: () => result.current.hasNews,
    /** Updates the messages and returns how often the list has scrolled to its end. */
    change: async (id: string, ...roles: string[]) => {
      scrolls.length = 0
      await rerender({id, list: messages(id, ...roles)})
      result.current.onLayoutChange()
      await settle()
      return scrolls.length
    },
  }
}

test('an answer doesn’t scroll the list while the user reads older messages, but the user’s own question does', async () => {
  const {change, scrollUp, hasNews} = await show()
  expect(await change('kitchen', 'user', 'assistant')).toBe(1)
  await scrollUp()
  expect(await change('kitchen', 'user', 'assistant')).toBe(0)
  expect(hasNews()).toBe(true)
  expect(await change('kitchen', 'user', 'assistant', 'user')).toBe(1)
  expect(hasNews()).toBe(false)
})

test('another conversation opens at its end, whatever the last scroll position was', async () => {
  const {change, scrollUp, hasNews} = await show()
  await scrollUp()
  expect(await change('garden', 'user', 'assistant')).toBe(1)
  expect(hasNews()).toBe(false)
})
