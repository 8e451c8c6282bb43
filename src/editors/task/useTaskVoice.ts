import {isValidRecurring} from '@/data/recurrence/rules'
import {normalizeTaskDraft, toInstantReminders} from '@/voice/capture/drafts'
import {buildTaskDraftSessionUpdate} from '@/voice/realtime/formSessions'
import {readReminders} from '../formReminders'
import {useFormVoice} from '../useFormVoice'
import {explainRepeat, type TaskEditor} from './useTaskEditor'

/** Changes the open form by what the user says. */
export function useTaskVoice(editor: TaskEditor) {
  const {change, canRepeat} = editor
  return useFormVoice(editor, {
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
}
