import {Alert} from 'react-native'
import {appState} from './appState'
import {DOUBLE_TAP_MS} from './doubleTap'
import {findCancelButton, showOrQueueAlert} from './alertQueue'
import type {AlertTheme, ShowAlert} from './types'

/** The first one is on the screen: Android would take it away for the next. */
let alerts: readonly Parameters<ShowAlert>[] = []
let showings = 0

function showFirst() {
  const [first] = alerts
  if (!first || appState.get() === 'background') return
  const [title, message, buttons = [{text: 'OK'}], options] = first
  showings += 1
  const showing = showings
  const shownAt = Date.now()
  const closeAnd = (then?: () => void) => () => {
    // It is being shown anew.
    if (showing !== showings) return
    alerts = alerts.slice(1)
    showFirst()
    then?.()
  }
  const harmless = findCancelButton(buttons)
  const dismiss = closeAnd(options?.cancelable ? options.onDismiss : harmless?.onPress)
  Alert.alert(
    title,
    message,
    buttons.map(button => ({...button, onPress: closeAnd(button.onPress)})),
    {
      cancelable: options?.cancelable ?? harmless !== undefined,
      onDismiss() {
        // The second of two quick taps on what brought it has met the room beside it.
        const isUnread = showing === showings && Date.now() - shownAt < DOUBLE_TAP_MS
        if (isUnread) showFirst()
        else dismiss()
      },
    },
  )
}
// Android loses an alert that comes just as the app leaves the screen, and doesn't tell.
appState.subscribe(showFirst)

export const showAlert: ShowAlert = (...alert) =>
  showOrQueueAlert(() => {
    alerts = [...alerts, alert]
    if (alerts.length === 1) showFirst()
  })

/** The phone draws its own dialog, so there is nothing to mount. */
export const AlertHost = (_look: AlertTheme) => null
