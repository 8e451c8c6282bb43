import {act, fireEvent, render, screen} from '@testing-library/react-native'
import {UserFacingError} from '@/auth/api/errors'
import {AuthContext} from '@/auth/AuthProvider'
import type {AuthContextValue} from '@/auth/types'
import {DataContext, type DataContextValue} from '@/data/context'
import type {Task, Workspace} from '@/data/types'
import {i18n} from '@/i18n/i18n'
import * as alerts from '@/platform/alerts'
import {appState} from '@/platform/appState'
import {ScreenFrame} from '../../../testing/ScreenFrame'
import type {TaskListCardProps} from './cardProps'
import {TaskListCard} from './TaskListCard'

const now = new Date(2026, 2, 11, 10)
const milk: Task = {
  id: 'milk',
  title: 'Buy milk',
  scheduledAt: new Date(2026, 2, 12, 9).toISOString(),
}
const home: Workspace = {id: 'home', name: 'Home'}

const showAlert = jest.spyOn(alerts, 'showAlert').mockImplementation(() => {})
const log: unknown[][] = []
const logCall =
  (what: string) =>
  (...details: unknown[]) =>
    void log.push([what, ...details])

const data = {
  tasks: [],
  aiAgents: [{id: 'scout', name: 'Scout', description: null}],
  aiAgentsByWorkspace: {},
  taskRunsById: {},
  loadAccountAiAgents: async () => [],
  subscribeRealtime: () => () => {},
  loadAiAgents: async () => [],
  hydrateTaskRun: async () => null,
  assignTaskAgent: async () => {
    throw new UserFacingError('Scout is on holiday')
  },
} as unknown as DataContextValue
const store = {get: () => data, subscribe: () => () => {}}

const draw = (props: Partial<TaskListCardProps> = {}) => (
  <ScreenFrame>
    <AuthContext value={{user: {id: 'me'}} as AuthContextValue}>
      <DataContext value={store}>
        <TaskListCard
          task={milk}
          workspaces={[home]}
          onToggleTask={logCall('toggle')}
          onDeleteTask={logCall('delete')}
          onOpenTask={logCall('open')}
          onUpdateTaskDate={logCall('date')}
          onUpdateTaskWorkspace={logCall('project')}
          onUpdateTaskPriority={logCall('priority')}
          onUpdateTaskAssignee={logCall('assignee')}
          {...props}
        />
      </DataContext>
    </AuthContext>
  </ScreenFrame>
)

const wait = (ms: number) => act(async () => jest.advanceTimersByTimeAsync(ms))
const check = () => screen.getByRole('checkbox')
/** Presses a control and waits until its popover is open. */
const openPicker = async (name: string) => {
  await fireEvent.press(screen.getByRole('button', {name}))
  await wait(300)
}

beforeAll(() => i18n.setLanguage('en'))
beforeEach(() => {
  jest.useFakeTimers({now})
  jest.clearAllMocks()
  log.length = 0
})
afterEach(() => jest.useRealTimers())

test("the label contains the priority and names the reminder's time", async () => {
  const reminders = [{kind: 'absolute', remindAt: new Date(2026, 2, 11, 11).toISOString()} as const]
  await render(draw({task: {...milk, priority: 'high', reminders}}))
  expect(
    screen.getByLabelText('Open task: Buy milk, Reminder: in 1 h, Priority: High'),
  ).toBeOnTheScreen()
})

test('ticking a task completes it once, after the animation', async () => {
  await render(draw())
  expect(screen.getByLabelText('Complete task: Buy milk')).not.toBeChecked()
  await fireEvent.press(check())
  await fireEvent.press(check())
  expect(check()).toBeChecked()
  await wait(800)
  expect(log).toEqual([])
  await wait(200)
  expect(log).toEqual([['toggle', milk]])
})

test('a ticked task stays checked while it is saved', async () => {
  let confirm = () => {}
  const onToggleTask = () => new Promise<void>(resolve => (confirm = resolve))
  await render(draw({onToggleTask}))
  await fireEvent.press(check())
  await wait(2000)
  expect(check()).toBeChecked()
  await act(async () => confirm())
  expect(check()).not.toBeChecked()
})

test('a ticked task is completed even if its row is recycled for another task', async () => {
  const {rerender} = await render(draw())
  await fireEvent.press(check())
  await rerender(draw({task: {id: 'bread', title: 'Buy bread'}}))
  expect(log).toEqual([['toggle', milk]])
  expect(check()).not.toBeChecked()
  await wait(2000)
  expect(log).toHaveLength(1)
})

test('a tick takes effect at once when the app goes to the background', async () => {
  const listen = jest.spyOn(appState, 'subscribe')
  await render(draw())
  await fireEvent.press(check())
  await act(async () => listen.mock.calls.forEach(([listener]) => listener('background')))
  expect(log).toEqual([['toggle', milk]])
  await wait(2000)
  expect(log).toHaveLength(1)
})

test('a completed task shows its completion day and reopens at once', async () => {
  const done = {...milk, completedAt: new Date(2026, 2, 11, 8).toISOString()}
  await render(draw({task: done}))
  expect(screen.getByText('Today')).toBeOnTheScreen()
  expect(screen.queryByLabelText(/Choose task date/)).toBeNull()
  await fireEvent.press(screen.getByLabelText('Reopen task: Buy milk'))
  expect(log).toEqual([['toggle', done]])
})

test('choosing a project updates the task and closes the popover', async () => {
  await render(draw())
  await openPicker('Choose task workspace')
  await fireEvent.press(screen.getByText('Home'))
  expect(log).toEqual([['project', milk, home]])
  expect(screen.queryByLabelText('Close workspace picker')).toBeNull()
})

test('a failed agent assignment shows the reason', async () => {
  await render(draw())
  await openPicker('Assign someone')
  await fireEvent.press(screen.getByRole('button', {name: 'Assign agent Scout'}))
  await wait(0)
  expect(showAlert).toHaveBeenCalledWith('Could not assign the agent', 'Scout is on holiday')
})

test('a read-only row can only change its date, if that is allowed', async () => {
  await render(draw({readOnly: true, allowDateEditing: true}))
  await fireEvent.press(check())
  await fireEvent.press(screen.getByLabelText('Open task: Buy milk'))
  await openPicker('Choose task workspace')
  await wait(1000)
  expect(log).toEqual([])
  await openPicker('Choose task date: Tomorrow')
  await fireEvent.press(screen.getByText('Done'))
  expect(log).toEqual([['date', milk, new Date(2026, 2, 12), false]])
})

test('a suggestion can be selected or excluded, but not completed', async () => {
  await render(
    draw({
      variant: 'aiSuggestion',
      aiSuggestionSelected: true,
      onToggleAiSuggestion: logCall('select'),
    }),
  )
  await fireEvent.press(screen.getByLabelText('Exclude suggestion “Buy milk”'))
  expect(log).toEqual([['select']])
  expect(screen.queryByLabelText(/Open task/)).toBeNull()
  expect(screen.queryByLabelText('Assign someone')).toBeNull()
})

test.each<[string, string[], string]>([
  ['is in the project', ['me', 'anna'], 'Assignee: Anna'],
  ['has left the project', ['me', 'boris'], 'Assign someone'],
])('a person who %s', async (_situation, members, label) => {
  const project = {...home, members: members.map(userId => ({userId}))} as Workspace
  const assignee = {id: 'anna', name: 'Anna'} as Task['assignee']
  await render(draw({task: {...milk, workspaceId: home.id, assignee}, workspaces: [project]}))
  expect(screen.getByLabelText(label)).toBeTruthy()
})
