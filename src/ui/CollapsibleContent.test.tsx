import {act, render, screen} from '@testing-library/react-native'
import {CollapsibleContent} from './CollapsibleContent'
import {Text} from './Text'

const block = (expanded: boolean) => (
  <CollapsibleContent expanded={expanded}>
    <Text>Inside</Text>
  </CollapsibleContent>
)

test('the content unmounts after collapsing, unless it is expanded again before that', async () => {
  jest.useFakeTimers()
  const {rerender} = await render(block(true))
  const pass = (milliseconds: number) => act(() => jest.advanceTimersByTime(milliseconds))
  await rerender(block(false))
  await pass(200)
  await rerender(block(true))
  await pass(1000)
  expect(screen.getByText('Inside')).toBeOnTheScreen()
  await rerender(block(false))
  await pass(220)
  expect(screen.queryByText('Inside')).toBeNull()
})
