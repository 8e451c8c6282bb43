import {showAlert} from '@/platform/alerts'
import {DOUBLE_TAP_MS} from '@/platform/doubleTap'
import {taskEditorCopy} from './copy'

let askedAt = 0

/** Nobody loses what they typed without having said so. */
export function askToDiscard(onDiscard: () => void) {
  // On a busy phone the second of two quick taps comes before the question can be seen.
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
