/*
 * Renders the tab bar with a hand-made navigator and checks its presses, selection, badges and
 * pill. The navigator records emitted events and navigation in one list, so a test can compare
 * both what happened and in which order.
 */
import {fireEvent, render, screen} from '@testing-library/react-native'
import type {ComponentProps} from 'react'
import {AuthContext} from '@/auth/AuthProvider'
import type {AuthContextValue} from '@/auth/types'
import {type DataContextValue, DataContext} from '@/data/context'
import {i18n} from '@/i18n/i18n'
import {CreateFlowsProvider} from '@/onboarding/CreateFlowsProvider'
import {OnboardingProvider} from '@/onboarding/OnboardingProvider'
import {ScreenFrame} from '../../../testing/ScreenFrame'
import {MobileBottomTabBar} from './MobileBottomTabBar'

type BarProps = ComponentProps<typeof MobileBottomTabBar>

/**
 * Seven routes for six tabs: 'agents' has no tab of its own and counts as part of Tasks.
 */
const names = ['index', 'ai', 'tasks', 'agents', 'calendar', 'notes', 'workspaces']
const data = {refreshAfterEdit() {}} as Partial<DataContextValue> as DataContextValue
const signedOut = {isAuthenticated: false, user: null} as AuthContextValue
const store = {get: () => data, subscribe: () => () => {}}

/**
 * Returns the live log: presses made after rendering are added to the same array, so tests read it
 * at the end.
 */
async function showBar(
  active: string,
  {badges = {}, prevented = false}: {badges?: Record<string, unknown>; prevented?: boolean} = {},
) {
  const steps: string[] = []
  // Has only the parts of the navigator's props that the bar needs here. Each route's key equals
  // its name, which keeps the log readable.
  const navigator = {
    state: {index: names.indexOf(active), routes: names.map(name => ({name, key: name}))},
    descriptors: Object.fromEntries(
      names.map(name => [name, {options: {tabBarBadge: badges[name]}}]),
    ),
    emitter: {
      emit: ({type, target}: {type: string; target: string}) => {
        steps.push(`${type} ${target}`)
        // Stands in for a listener that calls `preventDefault`, after which the bar must not
        // navigate.
        return {defaultPrevented: prevented}
      },
    },
    navigateToTab: (key: string) => steps.push(`go to ${key}`),
  } as unknown as BarProps
  await render(
    <ScreenFrame>
      <AuthContext value={signedOut}>
        <DataContext value={store}>
          <OnboardingProvider>
            <CreateFlowsProvider>
              <MobileBottomTabBar {...navigator} hidden={false} />
            </CreateFlowsProvider>
          </OnboardingProvider>
        </DataContext>
      </AuthContext>
    </ScreenFrame>,
  )
  return steps
}

beforeAll(() => i18n.setLanguage('en'))

// Each press emits `tabPress`, but navigation follows only for a tab that isn't selected yet and
// whose event wasn't prevented. Tasks is already selected on the agents route, so pressing it
// there only emits.
test.each([
  ['another tab', 'index', 'Notes', {}, ['tabPress notes', 'go to notes']],
  ['the active tab', 'notes', 'Notes', {}, ['tabPress notes']],
  ['Tasks while the agents tab is active', 'agents', 'Tasks', {}, ['tabPress tasks']],
  ['a tab whose press event is prevented', 'index', 'AI', {prevented: true}, ['tabPress ai']],
])('a press on %s', async (_situation, active, label, options, expected) => {
  const steps = await showBar(active, options)
  await fireEvent.press(screen.getByRole('tab', {name: label}))
  expect(steps).toEqual(expected)
})

test('there are six tabs; the agents route selects Tasks', async () => {
  await showBar('agents')
  expect(screen.getAllByRole('tab')).toHaveLength(6)
  expect(screen.getByRole('tab', {selected: true})).toHaveAccessibleName('Tasks')
})

test('only numbers above 0 show a badge', async () => {
  // One value for each case: 120 is capped to '99+', while 0 and the text 'new' give no badge.
  await showBar('index', {badges: {tasks: 120, notes: 0, calendar: 'new'}})
  expect(screen.getByText('99+')).toBeTruthy()
  expect(screen.queryByText('0')).toBeNull()
  expect(screen.queryByText('new')).toBeNull()
})

test('the pill appears when the bar has been measured', async () => {
  await showBar('notes')
  expect(screen.queryByTestId('tab-pill')).toBeNull()
  // Imitates the part of a layout event that matters here, as no real layout happens in the test.
  const layout = (width: number) => ({nativeEvent: {layout: {width}}})
  await fireEvent(screen.getByTestId('tab-grid'), 'layout', layout(350))
  expect(screen.getByTestId('tab-pill')).toBeTruthy()
  // A hidden bar has a width of 0.
  await fireEvent(screen.getByTestId('tab-grid'), 'layout', layout(0))
  // The pill from the measurement of 350 must survive, so a width of 0 may not count as a new
  // measurement.
  expect(screen.getByTestId('tab-pill')).toBeTruthy()
})
