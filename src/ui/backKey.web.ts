import {interceptBrowserBack} from '@/platform/browserBack'
import {type SubscribeToBackKey, createBackHandlerStack} from './backHandlerStack'

const keys = createBackHandlerStack()

const onKey = (event: KeyboardEvent) => {
  if (event.key === 'Escape') keys.press()
}

/** Escape is the browser's back key, and its Back presses it. */
export const subscribeToBackKey: SubscribeToBackKey = onBack => {
  // On the window, because an open modal takes the key at the document. Twice is as good as once.
  window.addEventListener('keyup', onKey)
  const giveUp = keys.add(onBack)
  const leaveAgain = interceptBrowserBack()
  return () => {
    giveUp()
    leaveAgain()
  }
}

/** For a frame, whose keys don't reach the app. False when nobody waits. */
export const pressBackKey = (): boolean => keys.press()
