import {soundRecorder} from './recorder'

const mockSteps: string[] = []
jest.mock('expo-audio', () => ({
  RecordingPresets: {HIGH_QUALITY: {}},
  AudioModule: {
    AudioRecorder: class {
      prepareToRecordAsync = async () => void mockSteps.push('prepare')
      record() {
        throw new Error('Another app has the microphone')
      }
      stop = async () => void mockSteps.push('stop')
      release = () => void mockSteps.push('release')
    },
  },
}))

test('a recording that could not begin leaves no notice and no open microphone', async () => {
  await expect(soundRecorder.start(() => {})).rejects.toThrow('microphone')
  await soundRecorder.stop()
  expect(mockSteps).toEqual(['prepare', 'stop', 'release'])
})
