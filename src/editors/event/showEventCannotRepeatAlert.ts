import {showAlert} from '@/platform/alerts'
import {eventEditorCopy} from '../copy'

export function showEventCannotRepeatAlert() {
  const {repeatExistingTitle, repeatExistingBody} = eventEditorCopy
  showAlert(repeatExistingTitle, repeatExistingBody)
}
