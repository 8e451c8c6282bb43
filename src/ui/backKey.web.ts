import {interceptBrowserBack} from '@/platform/browserBack'
import {type SubscribeToBackKey, createBackHandlerStack} from './backHandlerStack'

const keys = createBackHandlerStack()

const onKey = (event: KeyboardEvent) => {
  if (event.key === 'Escape') keys.press()
}

/** For screens with a URL, which the browser's back button already closes. */
export const subscribeToEscapeKey: SubscribeToBackKey = onEscape => {
  // Listens on the window, because an open modal stops the event at the document. Adding the same listener
  // twice has no effect.
  window.addEventListener('keyup', onKey)
  return keys.add(onEscape)
}

/** Escape and the browser's Back both act as the back key. */
export const subscribeToBackKey: SubscribeToBackKey = onBack => {
  const unsubscribeFromEscape = subscribeToEscapeKey(onBack)
  const stopInterceptingBack = interceptBrowserBack()
  return () => {
    unsubscribeFromEscape()
    stopInterceptingBack()
  }
}

/** For the editor page, whose iframe forwards its Escape key. Returns false if there is no handler. */
export const pressBackKey = (): boolean => keys.press()
