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

test('a closed sheet reports once, after its body has gone', async () => {
  const {rerender} = await render(sheet(true))
  await rerender(sheet(false))
  await pass(100)
  expect(screen.getByText('body')).toBeTruthy()
  expect(onDismiss).not.toHaveBeenCalled()
  await pass(500)
  expect(screen.queryByText('body')).toBeNull()
  expect(onDismiss).toHaveBeenCalledTimes(1)
})

test('a close overtaken by a new opening reports nothing, the next full close does', async () => {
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

test('a sheet that was never opened reports nothing', async () => {
  await render(sheet(false))
  await pass(1000)
  expect(onDismiss).not.toHaveBeenCalled()
})

test('without its own animation it reports as well', async () => {
  const {rerender} = await render(sheet(true, {animatedPresentation: false}))
  await rerender(sheet(false, {animatedPresentation: false}))
  await pass(100)
  expect(onDismiss).toHaveBeenCalledTimes(1)
})

test('the close button asks the owner and hides nothing itself', async () => {
  await render(sheet(true))
  await pass(1000)
  await fireEvent.press(screen.getByRole('button', {name: 'Close'}))
  await pass(1000)
  expect(onClose).toHaveBeenCalledTimes(1)
  expect(screen.getByText('body')).toBeTruthy()
})

test('the second of two quick taps presses nothing in the sheet that the first has opened', async () => {
  await render(sheet(true))
  await fireEvent.press(screen.getByRole('button', {name: 'Close'}))
  await pass(1000)
  expect(onClose).not.toHaveBeenCalled()
})

// The window of the tests is 1334 high.
test.each([
  ['a share of the window, the last of several', {snapPoints: ['54%', '50%']}, {maxHeight: 667}],
  ['nothing asked for', {}, {maxHeight: 1227, minHeight: 240}],
  ['filled to the point', {snapPoints: [500], fillSnapPoint: true}, {height: 500}],
  ['compact', {contentPaddingBottom: 8}, {minHeight: undefined}],
] as const)('panel height: %s', async (_situation, props, expected) => {
  await render(sheet(true, props))
  expect(screen.getByTestId('panel')).toHaveStyle(expected)
})
