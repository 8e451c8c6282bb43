import {interceptBrowserBack} from '@/platform/browserBack'
import {type SubscribeToBackKey, createBackHandlerStack} from './backHandlerStack'

const keys = createBackHandlerStack()

const onKey = (event: KeyboardEvent) => {
  if (event.key === 'Escape') keys.press()
}

/** For a page with its own address, which the browser's Back leaves by itself. */
export const subscribeToEscapeKey: SubscribeToBackKey = onEscape => {
  // On the window, because an open modal stops the event at the document. Adding the same listener twice is harmless.
  window.addEventListener('keyup', onKey)
  return keys.add(onEscape)
}

/** Escape and the browser's Back both act as the back key. */
export const subscribeToBackKey: SubscribeToBackKey = onBack => {
  const giveUp = subscribeToEscapeKey(onBack)
  const leaveAgain = interceptBrowserBack()
  return () => {
    giveUp()
    leaveAgain()
  }
}

/** For a frame, whose keys don't reach the app. False when nobody waits. */
export const pressBackKey = (): boolean => keys.press()
