import type {AlertButton} from './types'

/** The one that the back key stands for, where nothing else is said. */
export const findHarmlessButton = (buttons: readonly AlertButton[]) =>
  buttons.length === 1 ? buttons[0] : buttons.find(({style}) => style === 'cancel')

let isHeld = false
let waiting: (() => void)[] = []

/** Shows an alert now, or once the lock that covers the app has been opened. */
export function whenUncovered(show: () => void): void {
  if (isHeld) waiting.push(show)
  else show()
}

/** From now on no alert appears above what covers the app. */
export function holdAlerts(): void {
  isHeld = true
}

/** Shows what was held back, unless it was meant for somebody who has left. */
export function releaseAlerts({areWanted}: {areWanted: boolean}): void {
  isHeld = false
  const alerts = waiting
  waiting = []
  if (areWanted) alerts.forEach(show => show())
}
