import {Alert} from 'react-native'
import {whenUncovered} from './heldAlerts'
import type {AlertLook, ShowAlert} from './types'

export const showAlert: ShowAlert = (title, message, buttons, options) =>
  whenUncovered(() => Alert.alert(title, message, buttons, options))

/** The phone draws its own dialog, so there is nothing to mount. */
export const AlertHost = (_look: AlertLook) => null
