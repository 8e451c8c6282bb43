import {act, renderHook} from '@testing-library/react-native'
import * as alerts from '@/platform/alerts'
import {useRecordingToggle} from './useRecordingToggle'

const showAlert = jest.spyOn(alerts, 'showAlert').mockImplementation(() => {})
beforeEach(() => {
  showAlert.mockClear()
  jest.spyOn(console, 'warn').mockImplementation()
})

const texts = {
  voiceTitle: 'Voice',
  voiceStartFailed: 'Could not start',
  voiceParseFailed: 'Could not parse',
}

async function listen(startRecording: () => Promise<void>) {
  const voice = {error: null, isRecording: false, startRecording, stopRecording: async () => null}
  const {result, rerender} = await renderHook(
    (now: {error?: string; isRecording?: boolean}) => useRecordingToggle({...voice, ...now}, texts),
    {initialProps: {}},
  )
  await act(() => result.current())
  return rerender
}

test('a failed start shows only one alert, although the session reports the error as well', async () => {
  const show = await listen(() => Promise.reject(new Error('Failed to fetch')))
  await show({error: 'The session could not start'})
  expect(showAlert.mock.calls).toEqual([['Voice', 'Could not start']])
})

test('a connection lost during recording shows an alert', async () => {
  const show = await listen(async () => {})
  await show({isRecording: true})
  expect(showAlert).not.toHaveBeenCalled()
  await show({error: 'The connection is lost'})
  expect(showAlert.mock.calls).toEqual([['Voice', 'The connection is lost']])
})
