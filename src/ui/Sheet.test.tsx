import {act, fireEvent, render, screen} from '@testing-library/react-native'
import {ScreenFrame} from '../../testing/ScreenFrame'
import {Sheet, type SheetProps} from './Sheet'
import {Text} from './Text'

const onClose = jest.fn()
const onDismiss = jest.fn()

const sheet = (visible: boolean, more: Partial<SheetProps> = {}) => (
  <ScreenFrame>
    <Sheet
      visible={visible}
      title="Filters"
      testID="panel"
      onClose={onClose}
      onDismiss={onDismiss}
      {...more}
    >
      <Text>body</Text>
    </Sheet>
  </ScreenFrame>
)

const pass = (ms: number) => act(async () => jest.advanceTimersByTime(ms))

beforeEach(() => {
  jest.useFakeTimers()
  jest.clearAllMocks()
})
afterEach(() => jest.useRealTimers())

test('onDismiss is called once, after the body has unmounted', async () => {
  const {rerender} = await render(sheet(true))
  await rerender(sheet(false))
  await pass(100)
  expect(screen.getByText('body')).toBeTruthy()
  expect(onDismiss).not.toHaveBeenCalled()
  await pass(500)
  expect(screen.queryByText('body')).toBeNull()
  expect(onDismiss).toHaveBeenCalledTimes(1)
})

test('onDismiss is not called if the sheet reopens while closing', async () => {
  const {rerender} = await render(sheet(true))
  await rerender(sheet(false))
  await pass(100)
  await rerender(sheet(true))
  await pass(1000)
  expect(screen.getByText('body')).toBeTruthy()
  expect(onDismiss).not.toHaveBeenCalled()

  await rerender(sheet(false))
  await pass(1000)
  expect(onDismiss).toHaveBeenCalledTimes(1)
})

test('onDismiss is not called if the sheet was never open', async () => {
  await render(sheet(false))
  await pass(1000)
  expect(onDismiss).not.toHaveBeenCalled()
})

test('onDismiss is also called without animatedPresentation', async () => {
  const {rerender} = await render(sheet(true, {animatedPresentation: false}))
  await rerender(sheet(false, {animatedPresentation: false}))
  await pass(100)
  expect(onDismiss).toHaveBeenCalledTimes(1)
})

test('the close button only calls onClose', async () => {
  await render(sheet(true))
  await pass(1000)
  await fireEvent.press(screen.getByRole('button', {name: 'Close'}))
  await pass(1000)
  expect(onClose).toHaveBeenCalledTimes(1)
  expect(screen.getByText('body')).toBeTruthy()
})

test('the second tap of a double tap is ignored by the sheet that the first has opened', async () => {
  await render(sheet(true))
  await fireEvent.press(screen.getByRole('button', {name: 'Close'}))
  await pass(1000)
  expect(onClose).not.toHaveBeenCalled()
})

// In tests, the window is 1334 px high.
test.each([
  ['the last of several percentages', {snapPoints: ['54%', '50%']}, {maxHeight: 667}],
  ['the default', {}, {maxHeight: 1227, minHeight: 240}],
  ['fillSnapPoint', {snapPoints: [500], fillSnapPoint: true}, {height: 500}],
  ['compact', {contentPaddingBottom: 8}, {minHeight: undefined}],
] as const)('panel height: %s', async (_situation, props, expected) => {
  await render(sheet(true, props))
  expect(screen.getByTestId('panel')).toHaveStyle(expected)
})
