import {useEffect, useRef} from 'react'
import {useAuth} from '@/auth/AuthProvider'
import {omitFields} from '@/data/model/changes'
import {systemCopy} from '@/i18n/systemCopy'
import {useKeepAwake} from '@/platform/keepAwake'
import type {SmartCaptureVoiceOptions} from '@/voice/realtime/engine'
import {useSmartCaptureVoice} from '@/voice/useSmartCaptureVoice'
import {taskEditorCopy} from './copy'
import {useRecordingToggle} from './useRecordingToggle'
import {voiceButtonProps} from './voiceButtonProps'

/** The voice button of an editor: the first press records, the second applies the speech to the form. */
export function useFormVoice(
  visible: boolean,
  session: Pick<SmartCaptureVoiceOptions, 'buildSessionUpdate' | 'onToolCall'>,
) {
  const {apiFetch} = useAuth()
  /** Fields typed during the recording or parsing, which dictation doesn't overwrite. */
  const typed = useRef<readonly string[]>([])
  const voice = useSmartCaptureVoice({
    ...session,
    onToolCall: (name, values, meta) =>
      session.onToolCall(name, omitFields(values, typed.current), meta),
    apiFetch,
    failedText: systemCopy.voiceInputFailed,
  })
  useKeepAwake('tandeo-form-voice', voice.isRecording)
  const turn = useRecordingToggle(voice, taskEditorCopy.alerts)

  const {cancelRecording, flushSpeech, hasPendingSpeech} = voice
  useEffect(() => {
    if (!visible) void cancelRecording()
  }, [visible, cancelRecording])

  const press = () => {
    if (!voice.isRecording) typed.current = []
    void turn()
  }
  return {
    button: {...voiceButtonProps(voice), onPress: press},
    flushSpeech,
    hasPendingSpeech,
    /** A field may report a value that it already has. */
    markFieldsTyped<Form extends object>(fields: Partial<Form>, form: Form) {
      const names = Object.keys(fields) as (keyof Form & string)[]
      typed.current = [...typed.current, ...names.filter(name => fields[name] !== form[name])]
    },
  }
}
