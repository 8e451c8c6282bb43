import {setAudioModeAsync} from 'expo-audio'
import {microphone} from './microphone'
import {soundRecorder} from './recorder'

jest.mock('expo-audio', () => ({setAudioModeAsync: jest.fn()}))

test.each([
  ['a dictation ends', false, false],
  ['a dictation ends while a call is recorded', true, true],
])('%s: allowsBackgroundRecording is %s', async (_situation, isRecording, isAllowed) => {
  jest.spyOn(soundRecorder, 'isRecording').mockReturnValue(isRecording)
  await microphone.setMode('rest')
  expect(setAudioModeAsync).toHaveBeenLastCalledWith(
    expect.objectContaining({allowsRecording: isAllowed, allowsBackgroundRecording: isAllowed}),
  )
})
