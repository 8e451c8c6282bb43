import {act, renderHook} from '@testing-library/react-native'
import {useModalPresentation} from './useModalPresentation'

const pass = (ms: number) => act(async () => jest.advanceTimersByTime(ms))
const present = (visible: boolean) =>
  renderHook((shown: boolean) => useModalPresentation(shown).shouldRender, {initialProps: visible})

beforeEach(() => jest.useFakeTimers({doNotFake: ['queueMicrotask']}))
afterEach(() => jest.useRealTimers())

test('a closed panel renders until its animation has ended', async () => {
  const {result, rerender} = await present(true)
  expect(result.current).toBe(true)
  await rerender(false)
  await pass(150)
  expect(result.current).toBe(true)
  await pass(150)
  expect(result.current).toBe(false)
  await rerender(true)
  expect(result.current).toBe(true)
})

test('a panel that is reopened while closing stays open', async () => {
  const {result, rerender} = await present(true)
  await rerender(false)
  await pass(100)
  await rerender(true)
  await pass(1000)
  expect(result.current).toBe(true)
})
