import {act, fireEvent, render, screen} from '@testing-library/react-native'
import type {ReactNode, Ref} from 'react'
import type {SharedValue} from 'react-native-reanimated'
import {i18n} from '@/i18n/i18n'
import {Text} from '@/ui/Text'
import {ScreenFrame} from '../../testing/ScreenFrame'
import {TaskSwipeableRow, type TaskSwipeableRowProps} from './TaskSwipeableRow'

interface RowProps {
  ref: Ref<object>
  children: ReactNode
  enabled: boolean
  friction: number
  leftThreshold: number
  rightThreshold: number
  onSwipeableOpenStartDrag: () => void
  onSwipeableWillOpen: (direction: string) => void
  onSwipeableOpen: (direction: string) => void
  onSwipeableClose: () => void
  renderLeftActions?: (progress: SharedValue<number>) => ReactNode
  renderRightActions?: (progress: SharedValue<number>) => ReactNode
}

let mockRow: RowProps

// Stub for ReanimatedSwipeable, which needs real gestures and layout. It opens at the same
// thresholds.
jest.mock('react-native-gesture-handler/ReanimatedSwipeable', () => ({
  __esModule: true,
  SwipeDirection: {LEFT: 'left', RIGHT: 'right'},
  default: function Row(props: RowProps) {
    mockRow = props
    jest
      .requireActual('react')
      .useImperativeHandle(props.ref, () => ({close: () => mockLog.push('row closes')}))
    const progress = {get: () => 1} as SharedValue<number>
    return (
      <>
        {props.renderLeftActions?.(progress)}
        {props.children}
        {props.renderRightActions?.(progress)}
      </>
    )
  },
}))

const mockLog: string[] = []

/** Simulates a swipe. `travel` is in points, negative to the left. */
const swipe = (travel: number) =>
  act(() => {
    if (!mockRow.enabled) return
    mockRow.onSwipeableOpenStartDrag()
    const offset = travel / mockRow.friction
    const opensLeft = offset > mockRow.leftThreshold && mockRow.renderLeftActions
    const opensRight = offset < -mockRow.rightThreshold && mockRow.renderRightActions
    if (opensLeft) mockRow.onSwipeableWillOpen('right')
    if (opensRight) mockRow.onSwipeableWillOpen('left')
  })

const draw = async (props: Partial<TaskSwipeableRowProps> = {}) => {
  mockLog.length = 0
  await render(
    <ScreenFrame>
      <TaskSwipeableRow
        title="Buy milk"
        completed={false}
        onToggleTask={() => mockLog.push('toggle')}
        onDeleteTask={() => mockLog.push('delete')}
        onHelpTask={() => mockLog.push('help')}
        onOpenSubtasks={() => mockLog.push('subtasks')}
        onOpenPriority={() => mockLog.push('priority')}
        onSwipeActiveChange={active => mockLog.push(active ? 'active' : 'at rest')}
        {...props}
      >
        <Text>Buy milk</Text>
      </TaskSwipeableRow>
    </ScreenFrame>,
  )
}

beforeAll(() => i18n.setLanguage('en'))

test('a swipe to the right completes the task only once until the row has closed', async () => {
  await draw()
  await swipe(149)
  expect(mockLog).toEqual([])
  await swipe(151)
  await swipe(200)
  expect(mockLog).toEqual(['at rest', 'row closes', 'toggle'])
  await act(() => mockRow.onSwipeableClose())
  await swipe(151)
  expect(mockLog.filter(step => step === 'toggle')).toHaveLength(2)
})

test('a swipe to the left shows the actions, and each action closes the row first', async () => {
  await draw()
  await swipe(-89)
  expect(mockLog).toEqual([])
  await swipe(-91)
  await act(() => mockRow.onSwipeableOpen('left'))
  expect(mockLog).toEqual(['active', 'at rest'])
  for (const [name, action] of [
    ['AI', 'help'],
    ['Subtasks', 'subtasks'],
    ['Delete', 'delete'],
  ]) {
    mockLog.length = 0
    await fireEvent.press(screen.getByRole('button', {name}))
    expect(mockLog).toEqual(['at rest', 'row closes', action])
  }
})

test.each([
  ['a completed task', {completed: true}, ['AI', 'Delete', 'Priority', 'Subtasks']],
  [
    'one without help and subtasks',
    {showAiSwipeAction: false, showSubtasksSwipeAction: false},
    ['Complete task', 'Delete', 'Priority'],
  ],
  ['a row that can only be deleted', {deleteOnly: true}, ['Delete']],
  ['a disabled row', {disabled: true}, []],
])('%s has the matching actions', async (_situation, props, names: string[]) => {
  await draw(props)
  await swipe(-10)
  const offered = screen.queryAllByRole('button').map(button => button.props.accessibilityLabel)
  expect(new Set(offered)).toEqual(new Set(names))
  await swipe(400)
  expect(mockLog.includes('toggle')).toBe(names.includes('Complete task'))
})
