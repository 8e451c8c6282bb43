import {soundRecorder} from './recorder'

const mockSteps: string[] = []
let mockFailure: string | null
let mockTell: (status: {isFinished: boolean; hasError: boolean}) => void
jest.mock('expo-audio', () => ({
  RecordingPresets: {HIGH_QUALITY: {}},
  AudioModule: {
    AudioRecorder: class {
      uri = 'file:///call.aac'
      isRecording = true
      addListener = (_event: string, listener: typeof mockTell) => void (mockTell = listener)
      prepareToRecordAsync = async () => void mockSteps.push('prepare')
      getStatus = () => ({})
      record() {
        if (mockFailure === 'record') throw new Error('Another app has the microphone')
      }
      async stop() {
        mockSteps.push('stop')
        if (mockFailure === 'stop') throw new Error('The activity is gone')
      }
      release = () => void mockSteps.push('release')
    },
  },
}))

beforeEach(() => {
  mockSteps.length = 0
  mockFailure = null
})

test('a recording that could not begin leaves no notice and no open microphone', async () => {
  mockFailure = 'record'
  await expect(soundRecorder.start(() => {})).rejects.toThrow('microphone')
  await soundRecorder.stop()
  expect(mockSteps).toEqual(['prepare', 'stop', 'release'])
})

test('a recorder that breaks down says at once that it no longer records', async () => {
  const heard = jest.fn(() => soundRecorder.isRecording())
  await soundRecorder.start(heard)
  expect(soundRecorder.isRecording()).toBe(true)
  mockTell({isFinished: true, hasError: true})
  expect(heard).toHaveLastReturnedWith(false)
  await soundRecorder.stop()
})

test('once the app was swiped away, the microphone is given back and the file can be used', async () => {
  jest.spyOn(console, 'warn').mockImplementation()
  mockFailure = 'stop'
  const uri = await soundRecorder.start(() => {})
  expect(await soundRecorder.isStillRecorded(uri!)).toBeNull()
  await soundRecorder.stop()
  expect(mockSteps.at(-1)).toBe('release')
  expect(await soundRecorder.isStillRecorded(uri!)).toBe(false)
})
