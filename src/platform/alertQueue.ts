import type {AlertButton} from './types'

/** Returns the button that the back key presses: the only one, or the cancel button. */
export const findCancelButton = (buttons: readonly AlertButton[]) =>
  buttons.length === 1 ? buttons[0] : buttons.find(({style}) => style === 'cancel')

let isPaused = false
let queuedAlerts: (() => void)[] = []

/** Shows an alert now, or after `resumeAlerts` while alerts are paused. */
export function showOrQueueAlert(show: () => void): void {
  if (isPaused) queuedAlerts.push(show)
  else show()
}

/** Queues all alerts until `resumeAlerts`, because they would appear above the lock screen. */
export function pauseAlerts(): void {
  isPaused = true
}

/** Shows the queued alerts, or drops them when `areWanted` is false because the user has signed out. */
export function resumeAlerts({areWanted}: {areWanted: boolean}): void {
  isPaused = false
  const alerts = queuedAlerts
  queuedAlerts = []
  if (areWanted) alerts.forEach(show => show())
}
