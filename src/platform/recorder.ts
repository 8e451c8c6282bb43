import {requireOptionalNativeModule} from 'expo'
import type {AudioRecorder} from 'expo-audio'
import {files} from './files'
import type {SoundRecorder} from './types'

/** Optional native modules. Without them, a recording ends when the app is closed. */
const recovery = requireOptionalNativeModule<{
  isRecordingServiceActiveAsync?: () => Promise<boolean>
  stopRecordingServiceAsync?: () => Promise<boolean>
}>('CallRecordingRecovery')
const inputGain = requireOptionalNativeModule<{
  setInputGainAsync: (gain: number) => Promise<boolean>
}>('CallRecordingInputGain')

/** Reduced, so that a speaker close to the phone doesn't drown out the others. */
const INPUT_GAIN = 0.55
const LEVEL_INTERVAL_MS = 70

/** ADTS stays playable when the recording is cut off; the default MP4 container doesn't. */
const CONTAINER = {outputFormat: 'aac_adts', extension: '.aac'}

let recorder: AudioRecorder | null = null
/** Set when the recorder has failed or finished: its `isRecording` stays true after a failure. */
let hasEnded = false
let levelTimer: ReturnType<typeof setInterval> | undefined

async function createRecorder() {
  const {AudioModule, RecordingPresets} = await import('expo-audio')
  const {android, ios: _ios, web: _web, ...preset} = RecordingPresets.HIGH_QUALITY!
  // Saved in `document`, because Android may clear the default cache directory.
  return new AudioModule.AudioRecorder({
    ...preset,
    ...android,
    ...CONTAINER,
    isMeteringEnabled: true,
    directory: 'document',
  })
}

export const soundRecorder: SoundRecorder = {
  async start(onLevel) {
    const current = await createRecorder()
    // Assigned before it starts: a recorder that fails to start still shows Android's recording
    // notification until it is stopped.
    recorder = current
    hasEnded = false
    current.addListener('recordingStatusUpdate', ({isFinished}) => {
      if (!isFinished || recorder !== current) return
      hasEnded = true
      onLevel(undefined)
    })
    await current.prepareToRecordAsync()
    await inputGain?.setInputGainAsync(INPUT_GAIN).catch(() => false)
    current.record()
    levelTimer = setInterval(() => onLevel(current.getStatus().metering), LEVEL_INTERVAL_MS)
    return current.uri
  },
  isRecording: () => !hasEnded && (recorder?.isRecording ?? false),
  async stop() {
    clearInterval(levelTimer)
    const current = recorder
    recorder = null
    try {
      await current?.stop()
    } catch (error) {
      // After the app was swiped away, `stop` fails but `release` works. The file contains everything
      // recorded until then.
      console.warn('Unable to stop the recorder', error)
    } finally {
      current?.release()
    }
  },
  async isStillRecorded(uri) {
    if (recorder?.uri === uri) return null
    if (!recovery?.isRecordingServiceActiveAsync) return false
    return recovery.isRecordingServiceActiveAsync().catch(() => null)
  },
  stopOrphaned: async () =>
    (await recovery?.stopRecordingServiceAsync?.().catch(() => false)) ?? false,
  claimRecording: async () => true,
  async open(uri) {
    const {File} = await import('expo-file-system')
    return {uri, size: new File(uri).size}
  },
  remove: uri => files.remove(uri),
}
