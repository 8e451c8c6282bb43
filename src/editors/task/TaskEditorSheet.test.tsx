import {act, fireEvent, render, screen} from '@testing-library/react-native'
import {useState} from 'react'
import {UserFacingError} from '@/auth/api/errors'
import {AuthContext} from '@/auth/AuthProvider'
import type {AuthContextValue} from '@/auth/types'
import {DataContext, type DataContextValue} from '@/data/context'
import type {Reminder, Task} from '@/data/types'
import {i18n} from '@/i18n/i18n'
import * as alerts from '@/platform/alerts'
import {ScreenFrame} from '../../../testing/ScreenFrame'
import {voiceMock} from '../../../testing/voiceMock'
import type {TaskEditorSheetProps} from './sheetProps'
import {TaskEditorSheet} from './TaskEditorSheet'

const now = new Date(2026, 2, 11, 9, 30)
const at = (day: number, hour = 0) => new Date(2026, 2, day, hour)
const milk: Task = {id: 'milk/1', title: 'Buy milk', reminders: []}

const mockPush = jest.fn()
jest.mock('expo-router', () => ({useRouter: () => ({push: mockPush})}))

jest.mock('@/voice/useSmartCaptureVoice', () =>
  jest.requireActual('../../../testing/voiceMock').mockVoiceModule(),
)

const showAlert = jest.spyOn(alerts, 'showAlert').mockImplementation(() => {})
const apiFetch = jest.fn()
const assignTaskAgent = jest.fn()
const onSubmit = jest.fn()
const onClose = jest.fn()

const auth = {apiFetch, user: {id: 'me'}} as unknown as AuthContextValue
const data = {
  aiAgents: [{id: 'scout', name: 'Scout'}],
  aiAgentsByWorkspace: {},
  notes: [{id: 'recipe', title: 'Pancakes'}],
  tasks: [],
  loadAccountAiAgents: async () => [],
  loadAiAgents: async () => [],
  assignTaskAgent,
} as unknown as DataContextValue
const store = {get: () => data, subscribe: () => () => {}}

const wait = (ms: number) => act(async () => jest.advanceTimersByTimeAsync(ms))

/** Closes the sheet when it calls `onClose`, like every parent. */
function Host(props: Partial<TaskEditorSheetProps>) {
  const [isOpen, setIsOpen] = useState(true)
  return (
    <TaskEditorSheet
      visible={isOpen}
      task={null}
      workspaces={[]}
      onClose={() => {
        onClose()
        setIsOpen(false)
      }}
      onSubmit={onSubmit}
      {...props}
    />
  )
}

async function open(props: Partial<TaskEditorSheetProps> = {}) {
  const draw = (changes: Partial<TaskEditorSheetProps>) => (
    <ScreenFrame>
      <AuthContext value={auth}>
        <DataContext value={store}>
          <Host {...props} {...changes} />
        </DataContext>
      </AuthContext>
    </ScreenFrame>
  )
  const {rerender} = await render(draw({}))
  await wait(400)
  return async (changes: Partial<TaskEditorSheetProps>) => {
    await rerender(draw(changes))
    await wait(400)
  }
}

const titleField = () => screen.getByLabelText(/^(Task|Subtask) title$/)
const press = (name: string) => fireEvent.press(screen.getByRole('button', {name}))
/** Inside a modal window, only that window receives the back key. */
const pressBack = () =>
  fireEvent(screen.getByLabelText(/^(New|Edit) (task|subtask)$/), 'requestClose')
/** Presses a button of the last alert. */
const answer = (text: string) =>
  act(async () => showAlert.mock.lastCall![2]!.find(button => button.text === text)!.onPress?.())
/** Opens the picker of a chip. */
const openChip = async (name: string) => {
  await press(name)
  await wait(600)
}

beforeAll(() => i18n.setLanguage('en'))
beforeEach(() => {
  jest.useFakeTimers({now})
  jest.clearAllMocks()
  apiFetch.mockResolvedValue([])
  onSubmit.mockResolvedValue(undefined)
  voiceMock.voice = {}
})
afterEach(() => jest.useRealTimers())

test('a task with title and date is saved once, even if the button is pressed repeatedly', async () => {
  await open()
  expect(screen.getByRole('button', {name: 'Create'})).toBeDisabled()
  await fireEvent.changeText(titleField(), 'Buy milk')
  await openChip('Date')
  await press('Tomorrow')
  await fireEvent.press(screen.getByText('Done'))
  expect(screen.getByText('Tomorrow')).toBeTruthy()
  await press('Create')
  await press('Create')
  expect(onSubmit).toHaveBeenCalledTimes(1)
  expect(onSubmit.mock.lastCall[0]).toMatchObject({title: 'Buy milk', scheduledAt: at(12)})
  expect(onClose).toHaveBeenCalledTimes(1)
})

test('a failed save shows an error and keeps the input, and the sheet can’t be closed while saving', async () => {
  let fail = (_error: Error) => {}
  onSubmit.mockReturnValue(new Promise((_resolve, reject) => (fail = reject)))
  await open()
  await fireEvent.changeText(titleField(), 'Buy milk')
  await fireEvent(titleField(), 'submitEditing')
  await pressBack()
  await act(async () => fail(new UserFacingError('No room left')))
  expect(showAlert).toHaveBeenCalledWith('Could not save', 'No room left')
  expect(titleField()).toHaveDisplayValue('Buy milk')
  expect(onClose).not.toHaveBeenCalled()
})

const occurrence: Task = {
  ...milk,
  seriesId: 'series',
  occurrenceAt: at(12, 10).toISOString(),
  isVirtual: true,
  scheduledAt: at(12, 10).toISOString(),
  scheduledHasTime: true,
}

test.each<[string, Partial<TaskEditorSheetProps>]>([
  ['a new task', {}],
  ['a new subtask', {parentTask: milk}],
  ['a task', {task: milk}],
  ['an occurrence', {task: occurrence}],
])('%s: unsaved input is discarded only after confirmation', async (_what, props) => {
  await open(props)
  await fireEvent.changeText(titleField(), 'Buy oat milk')
  await pressBack()
  expect(showAlert).toHaveBeenCalledTimes(1)
  expect(onClose).not.toHaveBeenCalled()
  await answer('Keep editing')
  expect(titleField()).toHaveDisplayValue('Buy oat milk')
  await pressBack()
  await answer('Discard')
  expect(onClose).toHaveBeenCalledTimes(1)
})

test('an unchanged task closes without a question, even if its reminders loaded late', async () => {
  apiFetch.mockResolvedValue([{kind: 'absolute', remindAt: at(11, 18).toISOString()}])
  await open({task: {...milk, reminders: undefined}})
  await pressBack()
  expect(showAlert).not.toHaveBeenCalled()
  expect(onClose).toHaveBeenCalledTimes(1)
})

test('opening the source note asks about unsaved changes as well', async () => {
  await open({task: {...milk, noteId: 'recipe'}})
  await fireEvent.changeText(titleField(), 'Buy oat milk')
  await fireEvent.press(screen.getByRole('link'))
  await wait(100)
  expect(mockPush).not.toHaveBeenCalled()
  await answer('Discard')
  await wait(100)
  expect(onClose).toHaveBeenCalledTimes(1)
  expect(mockPush).toHaveBeenCalledWith('/notes?openNoteId=recipe')
})

test('time and sync don’t reset the input, and reopening does', async () => {
  const change = await open({task: milk})
  await fireEvent.changeText(titleField(), 'Buy oat milk')
  await change({task: {...milk, title: 'Milk'}, defaultScheduledAt: at(11, 10)})
  expect(titleField()).toHaveDisplayValue('Buy oat milk')
  await change({visible: false})
  await change({task: {...milk, title: 'Milk'}})
  expect(titleField()).toHaveDisplayValue('Milk')
})

test('reminders that load late are shown in the chip', async () => {
  const stored: Reminder[] = [{kind: 'absolute', remindAt: at(11, 18).toISOString()}]
  apiFetch.mockResolvedValue(stored)
  await open({task: {...milk, reminders: undefined}})
  expect(apiFetch).toHaveBeenCalledWith('/tasks-reminders/task/milk%2F1')
  await fireEvent.changeText(titleField(), 'Buy oat milk')
  await press('Save')
  expect(onSubmit.mock.lastCall[0].reminders).toEqual(stored)
})

test('an agent is assigned with the saved task’s ID, and a refused assignment can be retried', async () => {
  onSubmit.mockResolvedValue({...occurrence, id: 'stored'})
  assignTaskAgent.mockRejectedValueOnce(new UserFacingError('No connection'))
  const change = await open({task: occurrence})
  await openChip('Assignee')
  await press('Assign agent Scout')
  await press('Save')
  expect(showAlert).toHaveBeenCalledWith('Could not save', 'No connection')

  const assigned = {...occurrence, assigneeAgentId: 'scout'}
  await change({task: assigned})
  await press('Save')
  expect(assignTaskAgent.mock.calls).toEqual([
    ['stored', 'scout'],
    ['stored', 'scout'],
  ])

  await change({visible: true, task: assigned})
  await press('Save')
  expect(assignTaskAgent).toHaveBeenCalledTimes(2)
})

test('a whole series needs a rule and is saved by its own callback', async () => {
  const onSubmitSeries = jest.fn(async () => {})
  const recurring = {rrule: 'FREQ=DAILY', dtstart: '2026-03-01T10:00:00', timezone: 'Europe/Berlin'}
  const occurrence = {...milk, seriesId: 'series', occurrenceAt: at(12, 10).toISOString()}
  const change = await open({task: occurrence, onSubmitSeries})
  await press('Whole series')
  await press('Save')
  expect(showAlert).toHaveBeenCalledWith(
    'Could not save',
    'To edit the series, choose a repeat rule.',
  )
  await change({visible: false})
  await change({task: {...occurrence, recurring, priority: 'high'}, onSubmitSeries})
  await press('Whole series')
  await openChip('Priority: High')
  await press('No priority')
  await press('Save')
  expect(onSubmitSeries).toHaveBeenCalledTimes(1)
  expect(onSubmitSeries).toHaveBeenCalledWith(expect.objectContaining({priority: 'none'}))
  expect(onSubmit).not.toHaveBeenCalled()
})

test('the back key closes an open picker first', async () => {
  await open()
  await openChip('Priority')
  await pressBack()
  expect(screen.queryByLabelText('Close priority picker')).toBeNull()
  expect(onClose).not.toHaveBeenCalled()
  await pressBack()
  expect(onClose).toHaveBeenCalledTimes(1)
})

test('a task that is completed right before closing is still completed', async () => {
  const onComplete = jest.fn(async () => {})
  await open({task: milk, onComplete})
  const circle = screen.getByRole('checkbox', {name: 'Buy milk'})
  await fireEvent.press(circle)
  await pressBack()
  await wait(2000)
  expect(onComplete).toHaveBeenCalledTimes(1)
  expect(onClose).toHaveBeenCalledTimes(1)
})

describe('completing', () => {
  const onComplete = jest.fn(async () => {})
  const tick = async () => {
    await fireEvent.press(screen.getByRole('checkbox', {name: 'Buy milk'}))
    await wait(2000)
  }

  test.each([
    ['a task', milk],
    ['an occurrence', occurrence],
    ['a completed task', {...milk, completedAt: at(10).toISOString()}],
  ])('saves the input first: %s', async (_what, task) => {
    await open({task, onComplete})
    await fireEvent.changeText(titleField(), 'Buy oat milk')
    await tick()
    expect(onSubmit.mock.calls).toEqual([[expect.objectContaining({title: 'Buy oat milk'})]])
    expect(onComplete.mock.calls).toEqual([[task]])
    expect(onSubmit.mock.invocationCallOrder[0]).toBeLessThan(
      onComplete.mock.invocationCallOrder[0]!,
    )
    expect(onClose).toHaveBeenCalledTimes(1)
  })

  test('saves nothing without a change', async () => {
    await open({task: occurrence, onComplete})
    await tick()
    expect(onSubmit).not.toHaveBeenCalled()
    expect(onComplete).toHaveBeenCalledTimes(1)
  })

  test('is reverted when saving fails', async () => {
    onSubmit.mockRejectedValue(new UserFacingError('No room left'))
    await open({task: milk, onComplete})
    await fireEvent.changeText(titleField(), 'Buy oat milk')
    await tick()
    expect(showAlert).toHaveBeenCalledWith('Could not save', 'No room left')
    expect(onComplete).not.toHaveBeenCalled()
    expect(onClose).not.toHaveBeenCalled()
    expect(screen.getByRole('checkbox')).not.toBeChecked()
    expect(titleField()).toHaveDisplayValue('Buy oat milk')
  })

  test('that fails after saving leaves no unsaved changes', async () => {
    onComplete.mockRejectedValueOnce(new UserFacingError('No connection'))
    await open({task: milk, onComplete})
    await fireEvent.changeText(titleField(), 'Buy oat milk')
    await tick()
    expect(onClose).not.toHaveBeenCalled()
    await pressBack()
    expect(showAlert).not.toHaveBeenCalled()
    expect(onClose).toHaveBeenCalledTimes(1)
  })

  test('and the save button right after it save once', async () => {
    await open({task: milk, onComplete})
    await fireEvent.changeText(titleField(), 'Buy oat milk')
    await fireEvent.press(screen.getByRole('checkbox'))
    await press('Save')
    await wait(2000)
    expect(onSubmit).toHaveBeenCalledTimes(1)
    expect(onComplete).toHaveBeenCalledTimes(1)
    expect(onClose).toHaveBeenCalledTimes(1)
  })
})

describe('during dictation', () => {
  const onComplete = jest.fn(async () => {})
  let understand: () => Promise<void>
  beforeEach(async () => {
    voiceMock.voice = {
      hasPendingSpeech: () => true,
      flushSpeech: () =>
        new Promise(resolve => {
          understand = () =>
            act(async () => {
              voiceMock.voice = {}
              voiceMock.toolCall('setTaskFields', {title: 'Buy oat milk'}, {callId: 'milk'})
              resolve(true)
            })
        }),
    }
    await open({task: milk, onComplete})
  })

  test.each([
    ['the tick', () => fireEvent.press(screen.getByRole('checkbox')), 1],
    ['saving', () => press('Save'), 0],
  ])('%s waits until speech is processed', async (_step, take, ticks) => {
    await take()
    await wait(2000)
    expect([onSubmit, onComplete, onClose, showAlert].map(({mock}) => mock.calls.length)).toEqual([
      0, 0, 0, 0,
    ])
    await understand()
    await wait(2000)
    expect(onSubmit.mock.calls).toEqual([[expect.objectContaining({title: 'Buy oat milk'})]])
    expect(onComplete).toHaveBeenCalledTimes(ticks)
    expect(onClose).toHaveBeenCalledTimes(1)
  })

  test('text typed in the meantime is kept', async () => {
    await press('Voice input')
    await fireEvent.changeText(titleField(), 'Buy rice milk')
    const said = {title: 'Buy oat milk', priority: 'high'}
    await act(async () => voiceMock.toolCall('setTaskFields', said, {callId: 'milk'}))
    expect(titleField()).toHaveDisplayValue('Buy rice milk')
    screen.getByRole('button', {name: 'Priority: High'})
  })

  test('closing asks, even if the form is still empty', async () => {
    await pressBack()
    expect(onClose).not.toHaveBeenCalled()
    await answer('Discard')
    expect(onClose).toHaveBeenCalledTimes(1)
  })
})

test('a cancelled delete keeps the editor open', async () => {
  const change = await open({task: milk, onDelete: async () => {}})
  const {tasks} = data
  data.tasks = [milk]
  await press('Delete task')
  expect(onClose).not.toHaveBeenCalled()
  data.tasks = tasks
  await change({})
  await press('Delete task')
  expect(onClose).toHaveBeenCalledTimes(1)
})

test.each([
  ['repeat', 'Repeat', milk, 'Repeat for an existing task'],
  [
    'a reminder without a time',
    'Remind',
    {recurring: {rrule: 'FREQ=DAILY', dtstart: '2026-03-11', timezone: 'Europe/Berlin'}},
    'Set a time first',
  ],
])('a chip that isn’t available shows an explanation: %s', async (_what, chip, task, title) => {
  await open({task})
  await openChip(chip)
  expect(showAlert).toHaveBeenCalledWith(title, expect.any(String))
})
