import {useEffect} from 'react'
import {useAuth} from '@/auth/AuthProvider'
import {systemCopy} from '@/i18n/systemCopy'
import type {SmartCaptureVoiceOptions} from '@/voice/realtime/engine'
import {useSmartCaptureVoice} from '@/voice/useSmartCaptureVoice'
import {taskEditorCopy} from './copy'
import type {RecordEditor} from './EditorHeader'
import {useSaveWhenHeard} from './useSaveWhenHeard'
import {useVoiceTurn} from './useVoiceTurn'
import {voiceButtonProps} from './voiceButtonProps'

/**
 * What an editor's voice button does: the first press listens, the second has the form changed. Saving
 * while somebody speaks is such a press, too.
 */
export function useFormVoice(
  editor: Pick<RecordEditor, 'visible' | 'opening' | 'isSaving' | 'save'>,
  session: Pick<SmartCaptureVoiceOptions, 'buildSessionUpdate' | 'onToolCall'>,
) {
  const {apiFetch} = useAuth()
  const voice = useSmartCaptureVoice({
    ...session,
    apiFetch,
    failedText: systemCopy.voiceInputFailed,
  })
  const turn = useVoiceTurn(voice, taskEditorCopy.alerts)
  const {press, ...saving} = useSaveWhenHeard(editor, voice, turn)

  const {visible} = editor
  const {cancelRecording} = voice
  useEffect(() => {
    if (!visible) void cancelRecording()
  }, [visible, cancelRecording])

  return {button: {...voiceButtonProps(voice), onPress: () => void press()}, saving}
}
