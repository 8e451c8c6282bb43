import {requireOptionalNativeModule} from 'expo'
import type {AudioRecorder} from 'expo-audio'
import {files} from './files'
import type {SoundRecorder} from './types'

/** Modules of the app's own build; without them a recording ends with the app. */
const recovery = requireOptionalNativeModule<{
  isRecordingServiceActiveAsync?: () => Promise<boolean>
  stopRecordingServiceAsync?: () => Promise<boolean>
}>('CallRecordingRecovery')
const inputGain = requireOptionalNativeModule<{
  setInputGainAsync: (gain: number) => Promise<boolean>
}>('CallRecordingInputGain')

/** Near speakers would drown out the others. */
const GAIN = 0.55
const LEVEL_EVERY_MS = 70

/** Can be read up to where it was cut off; the usual one only once it is finished. */
const CONTAINER = {outputFormat: 'aac_adts', extension: '.aac'}

let recorder: AudioRecorder | null = null
/** One that broke down still counts its time. */
let hasEnded = false
let levels: ReturnType<typeof setInterval> | undefined

async function createRecorder() {
  const {AudioModule, RecordingPresets} = await import('expo-audio')
  const {android, ios: _ios, web: _web, ...preset} = RecordingPresets.HIGH_QUALITY!
  // The system may clear the cache, where a recording would stand otherwise.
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
    const own = await createRecorder()
    // Already now: one that fails to start still shows the system's notice until it is stopped.
    recorder = own
    hasEnded = false
    own.addListener('recordingStatusUpdate', ({isFinished}) => {
      if (!isFinished || recorder !== own) return
      hasEnded = true
      onLevel(undefined)
    })
    await own.prepareToRecordAsync()
    await inputGain?.setInputGainAsync(GAIN).catch(() => false)
    own.record()
    levels = setInterval(() => onLevel(own.getStatus().metering), LEVEL_EVERY_MS)
    return own.uri
  },
  isRecording: () => !hasEnded && (recorder?.isRecording ?? false),
  async stop() {
    clearInterval(levels)
    const own = recorder
    recorder = null
    try {
      await own?.stop()
    } catch (error) {
      // Once the app was swiped away it can't be stopped, only given back. The file has all until then.
      console.warn('Unable to stop the recorder', error)
    } finally {
      own?.release()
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
  open: async uri => ({uri}),
  remove: uri => files.remove(uri),
}
