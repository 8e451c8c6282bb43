import {isValidRecurring} from '@/data/recurrence/rules'
import {toInstantReminders} from '@/voice/capture/drafts'
import {buildEventDraftSessionUpdate} from '@/voice/realtime/formSessions'
import {readReminders} from '../formReminders'
import {useFormVoice} from '../useFormVoice'
import type {DictatedEventFields} from './formSteps'
import {type EventEditor, explainRepeat} from './useEventEditor'

/** Changes the open form by what the user says. */
export function useEventVoice(editor: EventEditor) {
  const {change, canRepeat, selectedDate} = editor
  return useFormVoice(editor, {
    buildSessionUpdate: buildEventDraftSessionUpdate,
    onToolCall(name, values) {
      if (name === 'clearEventFields') change({type: 'clear', selectedDate})
      if (name !== 'setEventFields') return
      const {recurring, ...said} = values
      const fields: DictatedEventFields = said
      if ('reminders' in said) {
        fields.reminders = toInstantReminders(readReminders(said.reminders))
      }
      const isRefused = isValidRecurring(recurring) && !canRepeat
      const hasRepeat = 'recurring' in values && !isRefused
      change({type: 'dictate', fields: hasRepeat ? {...fields, recurring} : fields})
      if (isRefused) explainRepeat()
    },
  })
}
