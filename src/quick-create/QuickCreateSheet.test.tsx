/*
 * Drives the whole quick create sheet through its buttons, with the voice session, the note
 * editor, the router and alerts replaced by mocks. Each test opens the sheet with open(), which
 * mounts Host as the parent that controls visibility, and then advances fake timers with wait() to
 * get past animations. Spoken drafts are simulated by calling voiceMock.toolCall. The main concern
 * is order: what may happen only after the sheet has closed, and what needs a confirmation first.
 */
import {act, fireEvent, render, screen} from '@testing-library/react-native'
import {useState} from 'react'
import {AuthContext} from '@/auth/AuthProvider'
import {AiConsentContext, type AiConsentContextValue} from '@/auth/consent/context'
import type {AuthContextValue} from '@/auth/types'
import {DataContext, type DataContextValue} from '@/data/context'
import {setManualCallRecordingListener} from '@/meetings/recording/manualRequests'
import type {QuickCreateFlow} from '@/onboarding/CreateFlowsProvider'
import * as alerts from '@/platform/alerts'
import {createStore} from '@/platform/createStore'
import {Text} from '@/ui/Text'
import {ScreenFrame} from '../../testing/ScreenFrame'
import {voiceMock} from '../../testing/voiceMock'
import {QuickCreateSheet} from './QuickCreateSheet'

/**
 * The mock prefix is required, because Jest moves jest.mock calls to the top and lets their
 * factories use only outer variables named this way. As a store, it lets a test change the path
 * while the sheet is mounted.
 */
const mockPath = createStore('/tasks')
jest.mock('expo-router', () => ({
  useRouter: () => ({push: jest.fn()}),
  usePathname: () =>
    jest.requireActual('react').useSyncExternalStore(mockPath.subscribe, mockPath.get),
  useGlobalSearchParams: () => ({}),
}))
/** The real editor is a separate page in a web view. */
const mockNoteEditor = jest.fn(() => <Text>The note editor</Text>)
jest.mock('@/note-editor/NoteEditorSheet', () => ({NoteEditorSheet: () => mockNoteEditor()}))
jest.mock('@/voice/useSmartCaptureVoice', () =>
  jest.requireActual('../../testing/voiceMock').mockVoiceModule(),
)
/**
 * Alerts are only recorded. A test that needs an answer calls the button's onPress itself.
 */
const showAlert = jest.spyOn(alerts, 'showAlert').mockImplementation(() => {})

const auth = {apiFetch: jest.fn(), user: {id: 'me'}} as unknown as AuthContextValue
const createTask = jest.fn(async () => {})
const data = {
  createTask,
  tasks: [],
  notes: [],
  workspaces: [],
  aiAgents: [],
  aiAgentsByWorkspace: {},
  loadAccountAiAgents: async () => [],
  refreshAfterEdit() {},
} as unknown as DataContextValue
/**
 * Returns the same object each time and never notifies, so no test sees the data change after a
 * creation.
 */
const store = {get: () => data, subscribe: () => () => {}}
/**
 * Hidden elements are included because a sheet lying under another one may be hidden from
 * accessibility queries while it is still open.
 */
const isSheetOpen = () =>
  screen.queryByText('Tasks, events, notes', {includeHiddenElements: true}) !== null

/**
 * Plays the parent: a null flow means closed. Reopening goes to 'capture' whatever the first flow
 * was.
 */
function Host({flow: first}: {flow: QuickCreateFlow}) {
  const [flow, setFlow] = useState<QuickCreateFlow | null>(first)
  return (
    <QuickCreateSheet
      flow={flow ?? 'capture'}
      visible={flow !== null}
      onClose={() => setFlow(null)}
      onReopen={() => setFlow('capture')}
      onSaved={() => {}}
    />
  )
}

/**
 * The tests rely on 600 ms being enough for the sheet to finish opening or closing. The async
 * timer call also lets promises settle between timers.
 */
const wait = () => act(async () => jest.advanceTimersByTimeAsync(600))

/**
 * All consent is refused by default, so a test states just the consent it depends on.
 */
async function open(
  flow: QuickCreateFlow = 'capture',
  consent: Partial<AiConsentContextValue> = {},
) {
  const refused = async () => false
  const value = {
    hasAiConsent: false,
    hasVoiceConsent: false,
    requestAiConsent: refused,
    requestVoiceConsent: refused,
    ...consent,
  } as AiConsentContextValue
  await render(
    <ScreenFrame>
      <AuthContext value={auth}>
        <AiConsentContext value={value}>
          <DataContext value={store}>
            <Host flow={flow} />
          </DataContext>
        </AiConsentContext>
      </AuthContext>
    </ScreenFrame>,
  )
  await wait()
}

const press = (name: string) => fireEvent.press(screen.getByRole('button', {name}))

// Resets the voice mock so that a recording state set by one test doesn't reach the next. The
// calls of createTask are not cleared here.
beforeEach(() => {
  jest.useFakeTimers()
  showAlert.mockClear()
  voiceMock.voice = {}
  jest.spyOn(console, 'warn').mockImplementation()
})

test('the note editor replaces the sheet', async () => {
  await open('note')
  expect(isSheetOpen()).toBe(false)
  screen.getByText('The note editor')
})

test('the task form opens over the sheet, which stays open after it closes', async () => {
  await open('task')
  screen.getByLabelText('Task title')
  expect(isSheetOpen()).toBe(true)
})

test.each([true, false])(
  'voice consent is requested after the sheet has closed (consented: %s)',
  async agreed => {
    const requestVoiceConsent = jest.fn(async () => agreed)
    await open('capture', {requestVoiceConsent})
    await press('Create by voice')
    // Right after the press the sheet is still closing. The first wait lets it finish, which
    // triggers the request, and the second covers the reopening.
    expect(requestVoiceConsent).not.toHaveBeenCalled()
    await wait()
    expect(requestVoiceConsent).toHaveBeenCalled()
    await wait()
    expect(isSheetOpen()).toBe(true)
    // Recording starts immediately, which this device doesn't support.
    expect(showAlert).toHaveBeenCalledTimes(agreed ? 1 : 0)
    screen.getByRole('button', {name: 'Create by voice'})
  },
)

test('recording a meeting starts after the sheet has closed', async () => {
  const begin = jest.fn()
  let stopListening = () => {}
  await open()
  // After an app start, the recorder may register later than the sheet opens.
  await act(async () => void (stopListening = setManualCallRecordingListener(begin)))
  await press('Meeting recording')
  // The press alone must not start the recording; it begins once the closing has finished.
  expect(begin).not.toHaveBeenCalled()
  await wait()
  expect(begin).toHaveBeenCalledTimes(1)
  expect(isSheetOpen()).toBe(false)
  stopListening()
})

test('while drafts are being created, other taps neither close the sheet nor create them again', async () => {
  await open('capture', {hasVoiceConsent: true})
  await press('Create by voice')
  // The callId becomes the id of the draft, which later voice edits refer to as draftId.
  await act(async () => voiceMock.toolCall('createTask', {title: 'Milk'}, {callId: 'milk'}))
  await press('Create detected items')
  // This tap falls while the creation is under way, so it must neither close the sheet nor open
  // the note editor.
  await press('Note')
  await wait()
  expect(isSheetOpen()).toBe(true)
  expect(screen.queryByText('The note editor')).toBeNull()

  // The closing animation is running.
  await act(async () => jest.advanceTimersByTimeAsync(110))
  // A second press during the closing must not create the task again, hence the single call
  // expected below.
  await press('Create detected items')
  await wait()
  expect(isSheetOpen()).toBe(false)
  expect(createTask).toHaveBeenCalledTimes(1)
})

test('speech in flight is created together with the approved drafts', async () => {
  createTask.mockClear()
  voiceMock.voice = {
    state: 'recording',
    isRecording: true,
    startRecording: async () => {},
    // Delivers one more tool call before it resolves, like a last sentence still being processed
    // when the button is pressed.
    stopRecording: async () => {
      voiceMock.toolCall('createTask', {title: 'Bread'}, {callId: 'bread'})
      return null
    },
  }
  await open('capture', {hasVoiceConsent: true})
  await press('Create by voice')
  await act(async () => voiceMock.toolCall('createTask', {title: 'Milk'}, {callId: 'milk'}))
  await press('Create detected items')
  await wait()
  // Bread arrives after the press but is still created, behind Milk, which was detected first.
  expect(createTask.mock.calls).toMatchObject([[{title: 'Milk'}], [{title: 'Bread'}]])
})

// Each row is another way to leave the sheet while it holds an unsaved draft.
test.each([
  [
    'the back button',
    () => fireEvent(screen.getByLabelText('Tasks, events, notes'), 'requestClose'),
  ],
  ['creating a note', () => press('Note')],
  ['recording a meeting', () => press('Meeting recording')],
  ['a tapped notification', () => act(async () => mockPath.set('/notes'))],
])('%s discards spoken drafts only after a confirmation', async (_way, go) => {
  const stopListening = setManualCallRecordingListener(() => {})
  await open('capture', {hasVoiceConsent: true})
  await press('Create by voice')
  await act(async () => voiceMock.toolCall('createTask', {title: 'Milk'}, {callId: 'milk'}))
  // Starting the recording may have shown an alert already; clearing it leaves only the
  // confirmation to count.
  showAlert.mockClear()
  await go()
  await wait()
  expect(isSheetOpen()).toBe(true)
  expect(showAlert).toHaveBeenCalledTimes(1)
  // The third argument of showAlert is the list of buttons, and the destructive one discards the
  // drafts.
  const discard = showAlert.mock.calls[0]![2]!.find(({style}) => style === 'destructive')
  await act(async () => discard!.onPress!())
  await wait()
  expect(isSheetOpen()).toBe(false)
  stopListening()
})

test('closing an edited note draft asks for confirmation', async () => {
  await open('capture', {hasVoiceConsent: true})
  await press('Create by voice')
  const oats = {title: 'Oats', text: 'Oats and water'}
  await act(async () => voiceMock.toolCall('createNote', oats, {callId: 'oats'}))
  await press('Edit draft')
  await wait()
  showAlert.mockClear()
  await fireEvent.changeText(screen.getByLabelText('Text'), 'Oats and milk')
  await fireEvent(screen.getByLabelText('Edit note'), 'requestClose')
  await wait()
  expect(showAlert).toHaveBeenCalledTimes(1)
  // The confirmation wasn't answered, so the form must still be open with the typed text for Done
  // to save.
  await fireEvent.press(screen.getByText('Done'))
  await wait()
  screen.getByText('Oats and milk')
})

test('voice input and manual edits of the same draft are merged', async () => {
  createTask.mockClear()
  await open('capture', {hasVoiceConsent: true})
  await press('Create by voice')
  await act(async () => voiceMock.toolCall('createTask', {title: 'Milk'}, {callId: 'milk'}))
  // The form has its own voice session, which replaces this handler.
  const said = voiceMock.toolCall
  await press('Edit draft')
  await wait()
  await fireEvent.changeText(screen.getByLabelText('Task title'), 'Oat milk')
  // The voice edit arrives while the form holds an unsaved title. It changes only the priority, so
  // both edits must be in the created task.
  await act(async () => said('editTask', {draftId: 'milk', priority: 'high'}, {callId: 'high'}))
  await press('Done')
  await wait()
  await press('Create detected items')
  await wait()
  expect(createTask.mock.calls).toMatchObject([[{title: 'Oat milk', priority: 'high'}]])
})
