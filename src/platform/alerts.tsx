import {Alert} from 'react-native'
import {appState} from './appState'
import {whenUncovered} from './heldAlerts'
import type {AlertLook, ShowAlert} from './types'

/** The first one is on the screen: Android would take it away for the next. */
let alerts: readonly Parameters<ShowAlert>[] = []
let showings = 0

function showFirst() {
  const [first] = alerts
  if (!first || appState.get() === 'background') return
  const [title, message, buttons = [{text: 'OK'}], options] = first
  showings += 1
  const showing = showings
  const closeAnd = (then?: () => void) => () => {
    // It is being shown anew.
    if (showing !== showings) return
    alerts = alerts.slice(1)
    showFirst()
    then?.()
  }
  Alert.alert(
    title,
    message,
    buttons.map(button => ({...button, onPress: closeAnd(button.onPress)})),
    {...options, onDismiss: closeAnd(options?.onDismiss)},
  )
}
// Android loses an alert that comes just as the app leaves the screen, and doesn't tell.
appState.subscribe(showFirst)

export const showAlert: ShowAlert = (...alert) =>
  whenUncovered(() => {
    alerts = [...alerts, alert]
    if (alerts.length === 1) showFirst()
  })

/** The phone draws its own dialog, so there is nothing to mount. */
export const AlertHost = (_look: AlertLook) => null
