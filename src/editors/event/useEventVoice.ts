import {isValidRecurring} from '@/data/recurrence/rules'
import {toInstantReminders} from '@/voice/capture/drafts'
import {buildEventDraftSessionUpdate} from '@/voice/realtime/formSessions'
import {eventEditorCopy} from '../copy'
import {readReminders} from '../formReminders'
import {useFormVoice} from '../useFormVoice'
import {showCannotRepeatAlert} from '../showCannotRepeatAlert'
import type {DictatedEventFields, EventFormAction} from './eventFormReducer'

interface SpokenForm {
  change: (action: EventFormAction) => void
  canRepeat: boolean
  selectedDate: Date
}

/** Applies dictation to the open form. */
export function useEventVoice(visible: boolean, {change, canRepeat, selectedDate}: SpokenForm) {
  return useFormVoice(visible, {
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
      if (isRefused) showCannotRepeatAlert(eventEditorCopy)
    },
  })
}
