import type {AudioMode} from 'expo-audio'
import {soundRecorder} from './recorder'
import type {Microphone, SoundMode} from './types'

const REST: Partial<AudioMode> = {
  allowsRecording: false,
  shouldPlayInBackground: false,
  allowsBackgroundRecording: false,
}
const background: Partial<AudioMode> = {
  allowsRecording: true,
  playsInSilentMode: true,
  shouldPlayInBackground: true,
  allowsBackgroundRecording: true,
  shouldRouteThroughEarpiece: false,
}
/** Whatever isn't named stays as the last mode left it. */
const modes: Record<SoundMode, Partial<AudioMode>> = {
  rest: REST,
  dictation: {...REST, allowsRecording: true, playsInSilentMode: true},
  conversation: {...background, interruptionMode: 'duckOthers'},
  backgroundRecording: {...background, interruptionMode: 'mixWithOthers'},
}

export const microphone: Microphone = {
  async requestPermission() {
    const {requestRecordingPermissionsAsync} = await import('expo-audio')
    return (await requestRecordingPermissionsAsync()).granted
  },
  async setMode(mode) {
    const {setAudioModeAsync} = await import('expo-audio')
    // Whoever dictates during a call is still recorded afterwards, also by a locked phone.
    await setAudioModeAsync(modes[soundRecorder.isRecording() ? 'backgroundRecording' : mode])
  },
  async capture(onBuffer) {
    const {AudioModule} = await import('expo-audio')
    const stream = new AudioModule.AudioStream({sampleRate: 24000, channels: 1, encoding: 'int16'})
    const listening = stream.addListener('audioStreamBuffer', onBuffer)
    const stop = () => {
      listening.remove()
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
