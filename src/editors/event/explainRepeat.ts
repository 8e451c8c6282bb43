import {showAlert} from '@/platform/alerts'
import {eventEditorCopy} from '../copy'

export function explainRepeat() {
  const {repeatExistingTitle, repeatExistingBody} = eventEditorCopy
  showAlert(repeatExistingTitle, repeatExistingBody)
}
