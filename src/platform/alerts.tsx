import {Alert} from 'react-native'
import {appState} from './appState'
import {DOUBLE_TAP_MS} from './doubleTap'
import {findCancelButton, showOrQueueAlert} from './alertQueue'
import type {AlertTheme, ShowAlert} from './types'

/** The first alert is on the screen, the others wait: Android would replace it with the next one. */
let alerts: readonly Parameters<ShowAlert>[] = []
let showCount = 0

function showFirst() {
  const [first] = alerts
  if (!first || appState.get() === 'background') return
  const [title, message, buttons = [{text: 'OK'}], options] = first
  showCount += 1
  const showId = showCount
  const shownAt = Date.now()
  const createCloseHandler = (then?: () => void) => () => {
    // The alert has been shown again since, so this event belongs to the old dialog.
    if (showId !== showCount) return
    alerts = alerts.slice(1)
    showFirst()
    then?.()
  }
  const cancelButton = findCancelButton(buttons)
  const dismiss = createCloseHandler(
    options?.cancelable ? options.onDismiss : cancelButton?.onPress,
  )
  Alert.alert(
    title,
    message,
    buttons.map(button => ({...button, onPress: createCloseHandler(button.onPress)})),
    {
      cancelable: options?.cancelable ?? cancelButton !== undefined,
      onDismiss() {
        // The second tap of a double tap on the button that opened the alert landed outside the dialog.
        const isAccidental = showId === showCount && Date.now() - shownAt < DOUBLE_TAP_MS
        if (isAccidental) showFirst()
        else dismiss()
      },
    },
  )
}
// Android silently drops an alert that opens while the app goes to the background, so we show it again.
appState.subscribe(showFirst)

export const showAlert: ShowAlert = (...alert) =>
  showOrQueueAlert(() => {
    alerts = [...alerts, alert]
    if (alerts.length === 1) showFirst()
  })

/** Android has native dialogs, so there is nothing to render. */
export const AlertHost = (_look: AlertTheme) => null
