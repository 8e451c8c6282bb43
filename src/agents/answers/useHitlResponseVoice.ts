import type {ApiFetch} from '@/auth/types'
import {useKeepAwake} from '@/platform/keepAwake'
import {buildHitlResponseDictationSessionUpdate} from '@/voice/realtime/sessionUpdates'
import {type SmartCaptureVoiceControls, useSmartCaptureVoice} from '@/voice/useSmartCaptureVoice'

interface HitlResponseVoiceOptions {
  apiFetch: ApiFetch
  /** Called with each dictated text, which is empty if nothing useful was said. */
  onText: (text: string) => void
}

/** Dictation for the general answer. It never sends the answer. */
export function useHitlResponseVoice({
  apiFetch,
  onText,
}: HitlResponseVoiceOptions): SmartCaptureVoiceControls {
  const voice = useSmartCaptureVoice({
    apiFetch,
    buildSessionUpdate: buildHitlResponseDictationSessionUpdate,
    outlastsOwner: true,
    onToolCall(name, {text}) {
      if (name === 'setHitlResponse' && typeof text === 'string') onText(text)
    },
  })
  useKeepAwake('tandeo-answer-voice', voice.isRecording)
  return voice
}
