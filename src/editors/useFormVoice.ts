import {useEffect} from 'react'
import {tellFailure} from '@/auth/api/tellFailure'
import {useAuth} from '@/auth/AuthProvider'
import type {SmartCaptureVoiceOptions} from '@/voice/realtime/engine'
import {useSmartCaptureVoice} from '@/voice/useSmartCaptureVoice'
import {taskEditorCopy} from './copy'
import {voiceButtonProps} from './voiceButtonProps'

/** What an editor's voice button does: the first press listens, the second has the form changed. */
export function useFormVoice(
  visible: boolean,
  session: Pick<SmartCaptureVoiceOptions, 'buildSessionUpdate' | 'onToolCall'>,
) {
  const {apiFetch} = useAuth()
  const voice = useSmartCaptureVoice({...session, apiFetch})

  const {isRecording, startRecording, stopRecording, cancelRecording} = voice
  useEffect(() => {
    if (!visible) void cancelRecording()
  }, [visible, cancelRecording])

  const press = () => {
    const {alerts} = taskEditorCopy
    const [turn, failed] = isRecording
      ? ([stopRecording, alerts.voiceParseFailed] as const)
      : ([startRecording, alerts.voiceStartFailed] as const)
    turn().catch((error: unknown) => tellFailure(alerts.voiceTitle, error, failed))
  }
  return {...voiceButtonProps(voice), onPress: press}
}
