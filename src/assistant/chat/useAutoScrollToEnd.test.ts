import {act, renderHook} from '@testing-library/react-native'
import type {NativeScrollEvent, NativeSyntheticEvent} from 'react-native'
import type {AiChatMessage} from '@/data/model/aiTypes'
import {useAutoScrollToEnd} from './useAutoScrollToEnd'

beforeEach(() => jest.useFakeTimers())
afterEach(() => jest.useRealTimers())

const messages = (session: string, ...roles: string[]) =>
  roles.map((role, place) => ({id: session + place, role, content: ''}) as AiChatMessage)

/** A conversation of 1000 points, of which 400 are seen. */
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
  const readBack = () =>
    act(async () => {
      result.current.onScroll(scrolledTo(600))
      result.current.onScroll(scrolledTo(300))
    })
  return {
    readBack,
    hasNews: () => result.current.hasNews,
    /** How often the list went to its end since the last time. */
    change: async (id: string, ...roles: string[]) => {
      scrolls.length = 0
      await rerender({id, list: messages(id, ...roles)})
      result.current.onLayoutChange()
      await settle()
      return scrolls.length
    },
  }
}

test('an answer leaves a reader of older messages in peace, the own question doesn’t', async () => {
  const {change, readBack, hasNews} = await show()
  expect(await change('kitchen', 'user', 'assistant')).toBe(1)
  await readBack()
  expect(await change('kitchen', 'user', 'assistant')).toBe(0)
  expect(hasNews()).toBe(true)
  expect(await change('kitchen', 'user', 'assistant', 'user')).toBe(1)
  expect(hasNews()).toBe(false)
})

test('another conversation begins at its end, wherever the reader was', async () => {
  const {change, readBack, hasNews} = await show()
  await readBack()
  expect(await change('garden', 'user', 'assistant')).toBe(1)
  expect(hasNews()).toBe(false)
})
