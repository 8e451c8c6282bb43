import {registerUnsavedWork} from './unsavedWork'

/** Android kills apps without asking. Only the app's own reload waits for unsaved work. */
export const askBeforeUnload = registerUnsavedWork

/** Not needed on Android, where `appTermination` uses the app state. */
export const subscribeToUnload =
  (_onLeave: () => void, _onEnd: () => void): (() => void) =>
  () => {}
