import {systemCopy} from '@/i18n/systemCopy'
import type {ShowAlert} from '@/platform/types'

/** What a delete of something that repeats is meant for; null for no delete at all. */
type RecurringDeleteScope = 'occurrence' | 'series' | null

export function promptRecurringDeleteScope(
  kind: 'task' | 'event',
  alert: ShowAlert,
): Promise<RecurringDeleteScope> {
  const copy = systemCopy.recurringDelete
  return new Promise(resolve => {
    alert(
      kind === 'task' ? copy.taskTitle : copy.eventTitle,
      kind === 'task' ? copy.taskMessage : copy.eventMessage,
      [
        {text: copy.onlyThis, style: 'default', onPress: () => resolve('occurrence')},
        {text: copy.allOccurrences, style: 'destructive', onPress: () => resolve('series')},
        {text: copy.cancel, style: 'cancel', onPress: () => resolve(null)},
      ],
      {cancelable: true, onDismiss: () => resolve(null)},
    )
  })
}

interface MissingSeriesCopy {
  missingSeriesTitle: string
  missingSeriesMessage: string
  keep: string
  deleteLocally: string
}

/** Whether a series that the service no longer has should go from this device too. */
export const promptMissingTaskSeriesDeleteWithAlert = (
  alert: ShowAlert,
  copy: MissingSeriesCopy,
): Promise<boolean> =>
  new Promise(resolve => {
    alert(
      copy.missingSeriesTitle,
      copy.missingSeriesMessage,
      [
        {text: copy.keep, style: 'cancel', onPress: () => resolve(false)},
        {text: copy.deleteLocally, style: 'destructive', onPress: () => resolve(true)},
      ],
      {cancelable: true, onDismiss: () => resolve(false)},
    )
  })

export const promptMissingTaskSeriesDelete = (alert: ShowAlert): Promise<boolean> =>
  promptMissingTaskSeriesDeleteWithAlert(alert, systemCopy.recurringDelete)

export const promptMissingEventSeriesDelete = promptMissingTaskSeriesDelete
