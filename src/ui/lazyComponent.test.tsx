/*
 * Checks when lazyComponent loads a component, what it shows if loading fails and how preloading
 * changes that. Each test passes its own load function, which stands for a dynamic import and
 * returns an object of named components. The router and the alerts are mocked, so the tests can
 * choose the current route and press an alert's buttons.
 */
import {act, render, screen, userEvent} from '@testing-library/react-native'
import {ScreenFrame} from '../../testing/ScreenFrame'
import {showAlert} from '@/platform/alerts'
import {Text} from './Text'
import {preloadAllComponents, lazyComponent} from './lazyComponent'

const mockRouter = {canGoBack: () => false, back: jest.fn(), replace: jest.fn()}
/**
 * Jest moves the mock calls above the other code and lets their factories use outer variables only
 * if the names start with "mock". The segments are read at each call, so a test can assign a new
 * route and render again.
 */
let mockSegments = ['(tabs)', 'notes']
jest.mock('expo-router', () => ({useRouter: () => mockRouter, useSegments: () => mockSegments}))
jest.mock('@/platform/alerts', () => ({showAlert: jest.fn()}))

const Sheet = ({visible}: {visible: boolean; onClose?: () => void}) => (
  <Text>{visible ? 'open' : 'closed'}</Text>
)
/**
 * Lets pending promises and the state updates they cause finish. Before a check that nothing was
 * loaded, it gives a wrong load the time to show up.
 */
const settle = () => act(async () => {})

test('a sheet is loaded at its first opening, mounts closed for its animation and stays mounted', async () => {
  // Records the visible prop of each render, because the closed first render is over before the
  // screen can be queried.
  const drawn: boolean[] = []
  const Own = ({visible}: {visible: boolean}) => {
    drawn.push(visible)
    return <Sheet visible={visible} />
  }
  const load = jest.fn(async () => ({Own}))
  const Part = lazyComponent(load, 'Own')
  const {rerender} = await render(<Part visible={false} />)
  await settle()
  expect(load).not.toHaveBeenCalled()
  await rerender(<Part visible />)
  expect(await screen.findByText('open')).toBeOnTheScreen()
  // The first render must be closed although the sheet was requested open; otherwise there would
  // be no change from closed to open to animate.
  expect(drawn).toEqual([false, true])
  await rerender(<Part visible={false} />)
  expect(screen.getByText('closed')).toBeOnTheScreen()
})

test('a sheet can be opened with another prop or by mounting it', async () => {
  const load = jest.fn(async () => ({
    Versions: ({record}: {record: string | null}) => <Text>{record ?? 'none'}</Text>,
    Picker: (_props: {onClose: () => void}) => <Text>picker</Text>,
  }))
  // The third argument gives the props of the closed state. This sheet has no visible prop, so a
  // record of null is what keeps it unloaded.
  const Versions = lazyComponent(load, 'Versions', {record: null})
  const {rerender} = await render(<Versions record={null} />)
  await settle()
  expect(load).not.toHaveBeenCalled()
  await rerender(<Versions record="Milk" />)
  expect(await screen.findByText('Milk')).toBeOnTheScreen()

  // With neither a visible prop nor closed props, mounting alone counts as opening.
  const Picker = lazyComponent(load, 'Picker')
  await rerender(<Picker onClose={() => {}} />)
  expect(await screen.findByText('picker')).toBeOnTheScreen()
})

test('a sheet that fails to load shows one alert with a retry', async () => {
  const load = jest.fn(async () => ({Sheet}))
  // Only the first call fails; the next one falls back to the working function above, which is
  // what the retry needs.
  load.mockRejectedValueOnce(new Error('Failed to load split bundle'))
  const Part = lazyComponent(load, 'Sheet')
  await render(<Part visible />)
  await settle()
  expect(showAlert).toHaveBeenCalledTimes(1)
  // The buttons are the third argument of showAlert, and the retry is the last of them.
  const [, , buttons] = jest.mocked(showAlert).mock.calls[0]!
  await act(async () => buttons!.at(-1)!.onPress!())
  expect(await screen.findByText('open')).toBeOnTheScreen()
})

test('a screen that fails to load shows a retry button, and a preloaded one opens at once', async () => {
  const load = jest.fn(async () => ({Screen: () => <Text>here</Text>}))
  load.mockRejectedValueOnce(new Error('Failed to load split bundle'))
  const Part = lazyComponent(load, 'Screen')
  const {unmount} = await render(<Part />, {wrapper: ScreenFrame})
  await userEvent.press(await screen.findByRole('button', {name: 'Try again'}))
  expect(await screen.findByText('here')).toBeOnTheScreen()
  await unmount()

  // This component is never rendered before the preload, so only the preload can have loaded it.
  // The query after rendering doesn't wait, and would fail if the component still had to load.
  const Ahead = lazyComponent(async () => ({Screen: () => <Text>ahead</Text>}), 'Screen')
  await preloadAllComponents(async () => {})
  await render(<Ahead />)
  expect(screen.getByText('ahead')).toBeOnTheScreen()
})

test('a screen outside the tabs that fails to load has a back button', async () => {
  // The declared return type tells lazyComponent that there is a "Screen" to pick, although the
  // promise always rejects.
  const fails = async (): Promise<{Screen: () => null}> => {
    throw new Error('Failed to load split bundle')
  }
  const Part = lazyComponent(fails, 'Screen')
  const {rerender} = await render(<Part />, {wrapper: ScreenFrame})
  await screen.findByRole('button', {name: 'Try again'})
  expect(screen.queryByRole('button', {name: 'Back'})).toBeNull()

  // The route now lies outside the tabs, so rendering the failed screen again must add the Back
  // button. As canGoBack returns false in the mock, pressing it is expected to replace the route
  // with the root.
  mockSegments = ['activity']
  await rerender(<Part />)
  await userEvent.press(screen.getByRole('button', {name: 'Back'}))
  expect(mockRouter.replace).toHaveBeenCalledWith('/')
})
