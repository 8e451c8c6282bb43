import type {AudioMode} from 'expo-audio'
import {soundRecorder} from './recorder'
import type {Microphone, SoundMode} from './types'

const REST: Partial<AudioMode> = {
  allowsRecording: false,
  shouldPlayInBackground: false,
  allowsBackgroundRecording: false,
}
const backgroundMode: Partial<AudioMode> = {
  allowsRecording: true,
  playsInSilentMode: true,
  shouldPlayInBackground: true,
  allowsBackgroundRecording: true,
  shouldRouteThroughEarpiece: false,
}
/** Settings that a mode doesn't list keep their previous values. */
const modes: Record<SoundMode, Partial<AudioMode>> = {
  rest: REST,
  dictation: {...REST, allowsRecording: true, playsInSilentMode: true},
  conversation: {...backgroundMode, interruptionMode: 'duckOthers'},
  backgroundRecording: {...backgroundMode, interruptionMode: 'mixWithOthers'},
}

export const microphone: Microphone = {
  async requestPermission() {
    const {requestRecordingPermissionsAsync} = await import('expo-audio')
    return (await requestRecordingPermissionsAsync()).granted
  },
  async setMode(mode) {
    const {setAudioModeAsync} = await import('expo-audio')
    // While a call is being recorded, always keep its mode, so that dictation doesn't end background
    // recording.
    await setAudioModeAsync(modes[soundRecorder.isRecording() ? 'backgroundRecording' : mode])
  },
  async capture(onBuffer) {
    const {AudioModule} = await import('expo-audio')
    const stream = new AudioModule.AudioStream({sampleRate: 24000, channels: 1, encoding: 'int16'})
    const subscription = stream.addListener('audioStreamBuffer', onBuffer)
    const stop = () => {
      subscription.remove()
      stream.stop()
      stream.release()
    }
    try {
      await stream.start()
    } catch (error) {
      stop()
      throw error
    }
    return stop
  },
}
