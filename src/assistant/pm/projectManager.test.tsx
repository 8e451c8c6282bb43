/*
 * Renders the project detail and the dashboard and checks their behaviour through what a user can
 * find and press. The callbacks record their calls in an array, so a test can check which ones ran
 * and in what order. Several tests rerender with a changed state, because the collapsed or
 * expanded parts must react to new content but not to every update.
 */
import {act, fireEvent, render, screen} from '@testing-library/react-native'
import {createPmDataState, createPmProjectState} from '@/data/store/pmState'
import type {PmProjectState} from '@/data/model/aiTypes'
import type {Workspace} from '@/data/types'
import {i18n} from '@/i18n/i18n'
import {ScreenFrame} from '../../../testing/ScreenFrame'
import {PmProjectDashboard} from './PmProjectDashboard'
import {PmProjectDetail} from './PmProjectDetail'

beforeAll(() => i18n.setLanguage('en'))

const home: Workspace = {id: 'home', name: 'Home', phases: [{id: 'a', title: 'Walls'}]}

/**
 * Renders the detail and returns the recorded calls with a function that rerenders the same view
 * in a new state. Rerendering keeps the component's local state, which the tests for collapsing
 * depend on.
 */
const showDetail = async (state?: Partial<PmProjectState>) => {
  const calls: string[] = []
  // Given fields are laid over a fresh project state. Without any, the state stays undefined, as
  // for a project that was not loaded yet.
  const view = (fields?: Partial<PmProjectState>) => (
    <ScreenFrame>
      <PmProjectDetail
        workspace={home}
        state={fields && {...createPmProjectState(), ...fields}}
        onBack={() => calls.push('back')}
        onRefresh={() => calls.push('refresh')}
        onRetryLoad={() => calls.push('reload')}
        onOpenChat={() => calls.push('chat')}
      />
    </ScreenFrame>
  )
  const {rerender} = await render(view(state))
  return {calls, change: (fields: Partial<PmProjectState>) => rerender(view(fields))}
}

const press = (name: string | RegExp) => fireEvent.press(screen.getByRole('button', {name}))

// The retry button must repeat the step that failed: a failed load is loaded again, while a failed
// assessment is started again.
test.each([
  [undefined, 'Create assessment', 'refresh'],
  [{status: 'failed', retryAction: 'refresh'}, 'Retry', 'refresh'],
  [{status: 'failed', retryAction: 'reload'}, 'Retry', 'reload'],
] as const)('without an assessment, %j offers "%s"', async (state, name, call) => {
  const {calls} = await showDetail(state)
  await press(name)
  expect(calls).toEqual([call])
})

test('a long explanation is truncated, and so is the next one', async () => {
  const assessment = {status: 'slow', headline: 'Rain', explanation: 'It rains.'}
  const {change} = await showDetail({status: 'ready', assessment})
  // The test screen has a font scale of 2.
  const layout = {nativeEvent: {layout: {x: 0, y: 0, width: 300, height: 2 * 120}}}
  // The button appears after the text was measured, so it must be missing before the layout event.
  expect(screen.queryByRole('button', {name: /explanation/})).toBeNull()
  await fireEvent(screen.getByText('It rains.'), 'layout', layout)
  await press('Show the full PM explanation')
  screen.getByRole('button', {name: 'Collapse the PM explanation'})
  // The new text must start truncated even though the previous one had been expanded.
  await change({status: 'ready', assessment: {...assessment, explanation: 'The sun shines.'}})
  await fireEvent(screen.getByText('The sun shines.'), 'layout', layout)
  // getByRole throws if nothing matches, so this line is itself the check.
  screen.getByRole('button', {name: 'Show the full PM explanation'})
})

test('a collapsed list expands again when it has changed', async () => {
  const stateWith = (text: string) =>
    ({status: 'ready', assessment: {outcomeChecks: [{text}]}}) as const
  const {change} = await showDetail(stateWith('Walls stand'))
  await press('Collapse phase criteria')
  // This state is a new object with the same criteria, so the list must stay collapsed. The
  // changed text below is what opens it again.
  await change({...stateWith('Walls stand'), error: 'Later'})
  expect(screen.queryByText('Walls stand')).toBeNull()
  await change(stateWith('Walls are dry'))
  screen.getByText('Walls are dry')
})

test('the Auto PM switch ignores presses while busy and doesn’t open the project', async () => {
  const calls: unknown[] = []
  // Will hold the resolver of the pending save, so that the test decides how long the switch stays
  // busy.
  let finish = () => {}
  await render(
    <ScreenFrame>
      <PmProjectDashboard
        workspaces={[home]}
        isWorkspacesLoading={false}
        portfolioState={createPmDataState().portfolio}
        onRefreshSummary={() => {}}
        onRetryLoad={() => {}}
        onSelectProject={({id}) => calls.push(id)}
        onAutoPmChange={(_workspace, autoMode) => {
          calls.push(autoMode)
          return new Promise(resolve => (finish = resolve))
        }}
      />
    </ScreenFrame>,
  )
  const autoPm = screen.getByRole('switch', {name: 'Auto PM: Home'})
  await fireEvent.press(autoPm)
  // The save is still pending, so this second press must not add another call.
  await fireEvent.press(autoPm)
  expect(calls).toEqual([true])
  // act lets the updates that follow the finished save settle before the next press.
  await act(async () => finish())
  await press('Open project Home')
  // The id comes from the open button alone. Had a press on the switch reached the card, home
  // would be in the list earlier.
  expect(calls).toEqual([true, 'home'])
})
