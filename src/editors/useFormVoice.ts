import {useEffect} from 'react'
import {useAuth} from '@/auth/AuthProvider'
import {systemCopy} from '@/i18n/systemCopy'
import type {SmartCaptureVoiceOptions} from '@/voice/realtime/engine'
import {useSmartCaptureVoice} from '@/voice/useSmartCaptureVoice'
import {taskEditorCopy} from './copy'
import {useVoiceTurn} from './useVoiceTurn'
import {voiceButtonProps} from './voiceButtonProps'

/** What an editor's voice button does: the first press listens, the second has the form changed. */
export function useFormVoice(
  visible: boolean,
  session: Pick<SmartCaptureVoiceOptions, 'buildSessionUpdate' | 'onToolCall'>,
) {
  const {apiFetch} = useAuth()
  const voice = useSmartCaptureVoice({
    ...session,
    apiFetch,
    failedText: systemCopy.voiceInputFailed,
  })
  const turn = useVoiceTurn(voice, taskEditorCopy.alerts)

  const {cancelRecording, hearOut, owesWords} = voice
  useEffect(() => {
    if (!visible) void cancelRecording()
  }, [visible, cancelRecording])

  return {button: {...voiceButtonProps(voice), onPress: () => void turn()}, hearOut, owesWords}
}
