import type {AlertButton} from './types'

/** The one that the back key stands for, where nothing else is said. */
export const findCancelButton = (buttons: readonly AlertButton[]) =>
  buttons.length === 1 ? buttons[0] : buttons.find(({style}) => style === 'cancel')

let isPaused = false
let queuedAlerts: (() => void)[] = []

/** Shows an alert now, or once the lock that covers the app has been opened. */
export function showOrQueueAlert(show: () => void): void {
  if (isPaused) queuedAlerts.push(show)
  else show()
}

/** From now on no alert appears above what covers the app. */
export function pauseAlerts(): void {
  isPaused = true
}

/** Shows what was held back, unless it was meant for somebody who has left. */
export function resumeAlerts({areWanted}: {areWanted: boolean}): void {
  isPaused = false
  const alerts = queuedAlerts
  queuedAlerts = []
  if (areWanted) alerts.forEach(show => show())
}
