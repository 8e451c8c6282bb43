import {soundRecorder} from './recorder'

const mockSteps: string[] = []
let mockFailure: string | null
let mockEmitStatus: (status: {isFinished: boolean; hasError: boolean}) => void
jest.mock('expo-audio', () => ({
  RecordingPresets: {HIGH_QUALITY: {}},
  AudioModule: {
    AudioRecorder: class {
      uri = 'file:///call.aac'
      isRecording = true
      addListener = (_event: string, listener: typeof mockEmitStatus) =>
        void (mockEmitStatus = listener)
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

test('a recording that fails to start is stopped and releases the microphone', async () => {
  mockFailure = 'record'
  await expect(soundRecorder.start(() => {})).rejects.toThrow('microphone')
  await soundRecorder.stop()
  expect(mockSteps).toEqual(['prepare', 'stop', 'release'])
})

test('when the recorder fails, onLevel is called and isRecording is false', async () => {
  const onLevel = jest.fn(() => soundRecorder.isRecording())
  await soundRecorder.start(onLevel)
  expect(soundRecorder.isRecording()).toBe(true)
  mockEmitStatus({isFinished: true, hasError: true})
  expect(onLevel).toHaveLastReturnedWith(false)
  await soundRecorder.stop()
})

test('when stop fails because the app was swiped away, the microphone is released and the file can be used', async () => {
  jest.spyOn(console, 'warn').mockImplementation()
  mockFailure = 'stop'
  const uri = await soundRecorder.start(() => {})
  expect(await soundRecorder.isStillRecorded(uri!)).toBeNull()
  await soundRecorder.stop()
  expect(mockSteps.at(-1)).toBe('release')
  expect(await soundRecorder.isStillRecorded(uri!)).toBe(false)
})
