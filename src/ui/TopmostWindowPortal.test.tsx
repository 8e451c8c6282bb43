import {render, screen, within} from '@testing-library/react-native'
import {ModalWindow} from './ModalWindow'
import {Text} from './Text'
import {TopmostWindowPortal} from './TopmostWindowPortal'

const app = (open: readonly string[]) => (
  <>
    <TopmostWindowPortal>
      <Text>Nothing was sent</Text>
    </TopmostWindowPortal>
    {open.map(name => (
      <ModalWindow key={name} testID={name}>
        <Text>{name}</Text>
      </ModalWindow>
    ))}
  </>
)

test('the children are rendered only in the topmost window', async () => {
  const {rerender} = await render(app([]))
  const isIn = (name: string) =>
    within(screen.getByTestId(name)).queryByText('Nothing was sent') !== null
  const count = () => screen.getAllByText('Nothing was sent').length
  expect(count()).toBe(1)
  await rerender(app(['editor', 'question']))
  expect([isIn('editor'), isIn('question'), count()]).toEqual([false, true, 1])
  await rerender(app(['editor']))
  expect([isIn('editor'), count()]).toEqual([true, 1])
  await rerender(app([]))
  expect(count()).toBe(1)
})
