import {showAlert} from '@/platform/alerts'
import {DOUBLE_TAP_MS} from '@/platform/doubleTap'
import {taskEditorCopy} from './copy'

let askedAt = 0

/** Asks the user to confirm that unsaved changes are discarded. */
export function askToDiscard(onDiscard: () => void) {
  // Ignores the second tap of a double tap, which can arrive before the alert is visible.
  if (Date.now() - askedAt < DOUBLE_TAP_MS) return
  askedAt = Date.now()
  const answer = (then?: () => void) => () => {
    askedAt = 0
    then?.()
  }
  const {discardTitle, discardBody, keepEditing, discard} = taskEditorCopy.alerts
  showAlert(
    discardTitle,
    discardBody,
    [
      {text: keepEditing, style: 'cancel', onPress: answer()},
      {text: discard, style: 'destructive', onPress: answer(onDiscard)},
    ],
    {cancelable: true},
  )
}
