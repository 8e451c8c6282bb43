import {act, fireEvent, render, screen} from '@testing-library/react-native'
import {useState} from 'react'
import {i18n} from '@/i18n/i18n'
import * as alerts from '@/platform/alerts'
import {ScreenFrame} from '../../../testing/ScreenFrame'
import {CallRecordingSheet} from './CallRecordingSheet'
import type {CallRecorder} from './callRecorder'
import type {CallRecordingPhase, CallRecordingState} from './recordingState'

beforeAll(() => i18n.setLanguage('en'))
beforeEach(() => jest.useFakeTimers())
afterEach(() => jest.useRealTimers())

function EndedCall({
  state,
  ...operations
}: Partial<CallRecorder> & {state?: Partial<CallRecordingState>}) {
  const [phase, goTo] = useState<CallRecordingPhase>('finishPrompt')
  return (
    <ScreenFrame>
      <CallRecordingSheet
        state={{phase, target: null, workspaceId: null, ...state} as CallRecordingState}
        recording={{goTo, ...operations} as unknown as CallRecorder}
        workspaces={[]}
        onOpenNote={() => {}}
      />
    </ScreenFrame>
  )
}

const press = (name: string) => fireEvent.press(screen.getByRole('button', {name}))
const pass = (ms: number) => act(async () => jest.advanceTimersByTime(ms))

test("the second tap of a double tap doesn't answer the next question", async () => {
  const onFinish = jest.fn()
  await render(<EndedCall finish={onFinish} />)
  await pass(1000)
  await press('Finish recording')
  await press('Save audio')
  expect(onFinish).not.toHaveBeenCalled()
  await pass(1000)
  await press('Save audio')
  expect(onFinish).toHaveBeenCalledWith(true)
})

test('discarding a recording asks for confirmation', async () => {
  const showAlert = jest.spyOn(alerts, 'showAlert').mockImplementation(() => {})
  const discard = jest.fn(async () => {})
  await render(<EndedCall discard={discard} />)
  await pass(1000)
  await press('Discard recording')
  expect(discard).not.toHaveBeenCalled()
  showAlert.mock.calls[0]![2]!.find(({style}) => style === 'destructive')!.onPress!()
  expect(discard).toHaveBeenCalled()
})

test.each<[string, Partial<CallRecordingState>, string[]]>([
  [
    'an upload that failed before the app was restarted',
    {phase: 'error', errorKind: 'retryable'},
    ['Retry', 'Close', 'Discard recording'],
  ],
  [
    'an upload that was rejected again as too large',
    {phase: 'error', errorKind: 'tooLarge'},
    ['Close', 'Discard recording'],
  ],
  [
    "a recording interrupted by the app's termination",
    {phase: 'audioSavePrompt'},
    ['Save audio', 'Do not save audio', 'Not now', 'Discard recording'],
  ],
])('the app can be used without deciding on %s', async (_what, state, buttons) => {
  const target = {kind: 'recovered', source: 'manual', title: 'Meeting'} as const
  const recording = {} as CallRecordingState['recording']
  const recovered = {target, recording, isRecorded: true, errorText: '', ...state}
  await render(<EndedCall state={recovered} />)
  expect(screen.getAllByRole('button')).toEqual(
    buttons.map(name => screen.getByRole('button', {name})),
  )
})
