import {analytics} from '@/platform/analytics/analytics'
import {appState} from '@/platform/appState'
import {deviceCrypto} from '@/platform/crypto'
import {keyValueStore} from '@/platform/keyValue'
import {microphone} from '@/platform/microphone'
import {soundRecorder} from '@/platform/recorder'
import {type CallRecorder, type CallRecordingDevice, createCallRecorder} from './callRecorder'

/** Dependencies that the mounted components provide. */
type RecorderHost = Pick<
  CallRecordingDevice,
  'getUserId' | 'requestConsent' | 'apiFetch' | 'upsertNote' | 'markOccurrenceHandled'
>

let host: RecorderHost
let recorder: CallRecorder | undefined

/**
 * Returns the app's only call recorder. It isn't component state, because Android remounts the
 * component tree when the display size changes, and a recording must continue.
 */
export function connectAppRecorder(mountedHost: RecorderHost): CallRecorder {
  host = mountedHost
  recorder ??= createCallRecorder({
    now: Date.now,
    newSessionId: () =>
      `${Date.now().toString(36)}-${deviceCrypto.randomUUID().replaceAll('-', '')}`,
    storage: keyValueStore,
    recorder: soundRecorder,
    microphone,
    isInForeground: () => appState.get() === 'active',
    getUserId: () => host.getUserId(),
    requestConsent: () => host.requestConsent(),
    apiFetch: (path, options) => host.apiFetch(path, options),
    upsertNote: note => host.upsertNote(note),
    markOccurrenceHandled: key => host.markOccurrenceHandled(key),
    capture: (event, properties) => analytics.capture(event, properties),
    log: (text, error) => console.warn(text, error ?? ''),
  })
  return recorder
}
