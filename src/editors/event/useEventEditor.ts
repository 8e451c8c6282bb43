import {UserFacingError} from '@/auth/api/errors'
import {showAlert} from '@/platform/alerts'
import {minuteClock} from '@/i18n/minuteClock'
import {eventEditorCopy} from '../copy'
import {REMINDER_FIELDS} from '../formReminders'
import {REPEAT_FIELDS} from '../formRepeat'
import {getRecurrenceUiAccess} from '../recurrenceUi'
import {useEditorForm} from '../useEditorForm'
import {useEditorActions} from '../useEditorActions'
import {useStoredReminders} from '../useStoredReminders'
import {useFlushSpeech} from '../useFlushSpeech'
import {buildEventPayload, isChanged} from './eventPayload'
import {
  type EventForm,
  type EventFormSource,
  fillEventForm,
  getEventFormKey,
  getInvitableMembers,
  getListedAttendeeIds,
  getSavedEvent,
  convertFormTimeZone,
} from './eventForm'
import {type EventFormAction, eventFormReducer} from './eventFormReducer'
import type {EventEditorSheetProps} from './sheetProps'
import {useEventVoice} from './useEventVoice'

export type EventEditor = ReturnType<typeof useEventEditor>

const rules = {
  keyOf: getEventFormKey,
  fill: fillEventForm,
  reduce: eventFormReducer,
  isChanged,
  convertFormTimeZone,
  groups: [
    ['day', 'start', 'end', 'allDay', 'dayCount'],
    ['workspaceId', 'attendeeIds'],
    REMINDER_FIELDS,
    REPEAT_FIELDS,
  ] as const,
}

/** The editor's form state and actions. */
export function useEventEditor({
  visible,
  event,
  draft,
  selectedDate,
  workspaces,
  onClose,
  onSubmit,
  onSubmitSeries,
  onDelete,
}: EventEditorSheetProps) {
  const {form, filled, change, applyLoadedValues, hasChanges, markSaved, opening, today} =
    useEditorForm<EventFormSource, EventForm, EventFormAction>(
      visible,
      {event, draft, selectedDate},
      rules,
    )
  const saved = getSavedEvent(event)
  const {isOccurrence} = form
  const repeatAccess = getRecurrenceUiAccess({
    isSeriesOccurrence: isOccurrence,
    hasSimpleRecurrence: form.simpleRecurrence !== null,
  })
  const workspace = workspaces.find(({id}) => id === form.workspaceId) ?? null
  /** The service can't turn a saved event into a series. */
  const canRepeat = saved === null || isOccurrence || repeatAccess.usesSimpleRecurrence
  const voice = useEventVoice(visible, {change, canRepeat, selectedDate})
  const {hasPendingSpeech} = voice
  const work = useEditorActions({
    visible,
    opening,
    hasChanges,
    hasPendingSpeech,
    markSaved,
    onClose,
  })
  const {isFree, closeIfStillOpen} = work

  useStoredReminders('event', visible ? saved : null, opening, reminders =>
    applyLoadedValues({type: 'storedReminders', reminders}),
  )

  async function submit() {
    const current = saved && work.findCurrent('event', saved)
    const payload = buildEventPayload(form, {event, current, workspace}, new Date(), filled)
    const hasNews = payload.changes?.length !== 0
    if (isOccurrence && form.isWholeSeries) {
      const {seriesNeedsRule, seriesUnavailable} = eventEditorCopy
      if (!payload.recurring) throw new UserFacingError(seriesNeedsRule)
      if (!onSubmitSeries) throw new UserFacingError(seriesUnavailable)
      if (hasNews) await onSubmitSeries(payload)
    } else if (hasNews) await onSubmit(payload)
  }

  const save = async () => {
    if (!isFree()) return
    if (!form.title.trim()) {
      showAlert(eventEditorCopy.titleNeeded, eventEditorCopy.titleNeededBody)
      return
    }
    if (!(await work.run('save', submit))) return
    // Cards compute the time until a reminder from this clock.
    minuteClock.renew()
    closeIfStillOpen()
  }

  const {isWaiting, runAfterSpeech} = useFlushSpeech(opening, voice.flushSpeech, () => void save())

  /** For an occurrence the store asks which ones to delete; for other events this asks. */
  const remove =
    saved && onDelete
      ? () => {
          if (!isFree()) return
          const go = () => work.remove('event', saved, () => onDelete(saved))
          if (isOccurrence) return go()
          const {deleteTitle, deleteBody, untitled, cancel, delete: deleteLabel} = eventEditorCopy
          showAlert(deleteTitle, deleteBody(saved.title || form.title || untitled), [
            {text: cancel, style: 'cancel'},
            {text: deleteLabel, style: 'destructive', onPress: go},
          ])
        }
      : null

  return {
    visible,
    opening,
    today,
    selectedDate,
    form,
    change: (action: EventFormAction) => {
      if (action.type === 'change') voice.markFieldsTyped(action.fields, form)
      change(action)
    },
    saved,
    isNew: saved === null,
    isOccurrence,
    repeatAccess,
    /** When only one occurrence moves, the series' own rule stays visible. */
    rule: (isOccurrence && !form.isWholeSeries ? filled : form).recurring,
    canRepeat,
    voice: voice.button,
    workspaces,
    workspace,
    members: getInvitableMembers(workspace),
    attendeeIds: getListedAttendeeIds(form, workspace),
    isSaving: work.isSaving || isWaiting,
    isDeleting: work.isDeleting,
    save: runAfterSpeech,
    remove,
    leave: work.leave,
  }
}
