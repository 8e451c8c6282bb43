import {showAlert} from '@/platform/alerts'
import {taskEditorCopy} from './copy'

/** Nobody loses what they typed without having said so. */
export function askToDiscard(onDiscard: () => void) {
  const {discardTitle, discardBody, keepEditing, discard} = taskEditorCopy.alerts
  showAlert(
    discardTitle,
    discardBody,
    [
      {text: keepEditing, style: 'cancel'},
      {text: discard, style: 'destructive', onPress: onDiscard},
    ],
    {cancelable: true},
  )
}
