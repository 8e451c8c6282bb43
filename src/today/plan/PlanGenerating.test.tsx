import {act, render, screen} from '@testing-library/react-native'
import {i18n} from '@/i18n/i18n'
import {ScreenFrame} from '../../../testing/ScreenFrame'
import {PLAN_STEP_INTERVAL_MS, PlanGenerating} from './PlanGenerating'

beforeAll(() => i18n.setLanguage('en'))
beforeEach(() => void jest.useFakeTimers())
afterEach(() => void jest.useRealTimers())

test('progress advances step by step and stops at the last one', async () => {
  await render(
    <ScreenFrame>
      <PlanGenerating onCancel={() => {}} />
    </ScreenFrame>,
  )
  /** Numbers of the steps that aren't completed. */
  const numbers = () => screen.queryAllByText(/^\d$/).map(({children}) => children[0])
  const pass = (steps: number) =>
    act(async () => {
      jest.advanceTimersByTime(steps * PLAN_STEP_INTERVAL_MS)
    })
  expect(numbers()).toEqual(['1', '2', '3', '4', '5'])
  await pass(2)
  expect(numbers()).toEqual(['3', '4', '5'])
  await pass(20)
  expect(numbers()).toEqual(['5'])
})
