import {useEffect} from 'react'
import {tellFailure} from '@/auth/api/tellFailure'
import {useAuth} from '@/auth/AuthProvider'
import {isValidRecurring} from '@/data/recurrence/rules'
import {normalizeTaskDraft, toInstantReminders} from '@/voice/capture/drafts'
import {buildTaskDraftSessionUpdate} from '@/voice/realtime/formSessions'
import {useSmartCaptureVoice} from '@/voice/useSmartCaptureVoice'
import {taskEditorCopy} from '../copy'
import {voiceButtonProps} from '../voiceButtonProps'
import {readReminders} from './form'
import {explainRepeat, type TaskEditor} from './useTaskEditor'

/** Changes the open form by what the user says. */
export function useTaskVoice(editor: TaskEditor) {
  const {visible, change, canRepeat} = editor
  const {apiFetch} = useAuth()
  const voice = useSmartCaptureVoice({
    apiFetch,
    buildSessionUpdate: buildTaskDraftSessionUpdate,
    onToolCall(name, values) {
      if (name === 'clearTaskFields') change({type: 'clear'})
      if (name !== 'setTaskFields') return
      const {recurring, ...fields} = normalizeTaskDraft(values)
      if ('reminders' in fields) {
        fields.reminders = toInstantReminders(readReminders(fields.reminders))
      }
      const isRefused = isValidRecurring(recurring) && !canRepeat
      const hasRepeat = 'recurring' in values && !isRefused
      change({type: 'dictate', fields: hasRepeat ? {...fields, recurring} : fields})
      if (isRefused) explainRepeat()
    },
  })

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
