import {act, render} from '@testing-library/react-native'
import {ScreenFrame} from '../../testing/ScreenFrame'
import {TaskCompletionAnimation} from './TaskCompletionAnimation'

const burst = (onComplete: () => void) => (
  <ScreenFrame>
    <TaskCompletionAnimation onComplete={onComplete} />
  </ScreenFrame>
)
const pass = (ms: number) => act(async () => jest.advanceTimersByTime(ms))

beforeEach(() => jest.useFakeTimers())
afterEach(() => jest.useRealTimers())

test('the latest onComplete is called once at the end', async () => {
  const first = jest.fn()
  const latest = jest.fn()
  const {rerender} = await render(burst(first))
  await pass(400)
  await rerender(burst(latest))
  expect(latest).not.toHaveBeenCalled()
  await pass(2000)
  expect(latest).toHaveBeenCalledTimes(1)
  expect(first).not.toHaveBeenCalled()
})

test('onComplete is not called after unmounting', async () => {
  const onComplete = jest.fn()
  const {unmount} = await render(burst(onComplete))
  await pass(400)
  await unmount()
  await pass(2000)
  expect(onComplete).not.toHaveBeenCalled()
})
