/*
 * Wraps the callbacks of an alert in promises, so a caller can await the user's answer before it
 * deletes a repeating record. Dismissing the alert gives the same answer as its cancel-style
 * button: null for the scope, false for a missing series.
 */
import {systemCopy} from '@/i18n/systemCopy'
import type {ShowAlert} from '@/platform/types'

/** What the user chose to delete; null when they cancelled. */
type RecurringDeleteScope = 'occurrence' | 'series' | null

export function promptRecurringDeleteScope(
  kind: 'task' | 'event',
  alert: ShowAlert,
): Promise<RecurringDeleteScope> {
  const copy = systemCopy.recurringDelete
  return new Promise(resolve => {
    // The first call to `resolve` settles the promise, so an `onDismiss` that follows a button
    // press changes nothing.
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

/**
 * `systemCopy.recurringDelete` is passed as this type below, so it must keep these fields besides
 * the scope texts.
 */
interface MissingSeriesCopy {
  missingSeriesTitle: string
  missingSeriesMessage: string
  keep: string
  deleteLocally: string
}

/** Asks whether to delete the local copy of a series that the service no longer has. */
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

/**
 * The same function under a second name: events show the task wording, and a change to one changes
 * both.
 */
export const promptMissingEventSeriesDelete = promptMissingTaskSeriesDelete
