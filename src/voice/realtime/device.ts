import {resolveNativeDevApiUrl} from '@/auth/api/origin'
import {request} from '@/auth/api/request'
import {SPEECH_URL} from '@/auth/api/settings'
import {systemClock} from '@/platform/clock'
import {files} from '@/platform/files'
import {keyValueStore} from '@/platform/keyValue'
import {microphone} from '@/platform/microphone'
import {browserTabs} from '@/platform/browserTabs'
import {getWebRtcModule} from '@/platform/webrtc'
import type {EngineDevice} from './engine'
import type {SpeechSocket} from './textCapture'
import {createMicrophoneLock} from './microphoneLock'
import {createAiUsageReporter} from './aiUsageReporter'

const speechUrl = resolveNativeDevApiUrl(SPEECH_URL)

/** Dependencies shared by all speech sessions on this device. */
export const voiceDevice: EngineDevice = {
  clock: systemClock,
  files,
  microphone,
  getWebRtcModule,
  request,
  speechUrl,
  openSocket: protocols =>
    new WebSocket(
      `${speechUrl.replace(/^http/, 'ws')}/v1/realtime?model=gpt-realtime`,
      protocols,
    ) as SpeechSocket,
  usage: createAiUsageReporter({keyValueStore, browserTabs, clock: systemClock}),
  microphoneLock: createMicrophoneLock(microphone),
}
