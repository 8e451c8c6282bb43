import {isValidRecurring} from '@/data/recurrence/rules'
import {normalizeTaskDraft, toInstantReminders} from '@/voice/capture/drafts'
import {buildTaskDraftSessionUpdate} from '@/voice/realtime/formSessions'
import {taskEditorCopy} from '../copy'
import {readReminders} from '../formReminders'
import {useFormVoice} from '../useFormVoice'
import {showCannotRepeatAlert} from '../showCannotRepeatAlert'
import type {TaskFormAction} from './taskFormReducer'

interface SpokenForm {
  change: (action: TaskFormAction) => void
  canRepeat: boolean
}

/** Applies dictation to the open form. */
export function useTaskVoice(visible: boolean, {change, canRepeat}: SpokenForm) {
  return useFormVoice(visible, {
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
      if (isRefused) showCannotRepeatAlert(taskEditorCopy.alerts)
    },
  })
}
