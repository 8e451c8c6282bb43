import {registerUnsavedWork} from './unsavedWork'

/** A phone ends an app without asking anybody. Only the app itself waits before it begins anew. */
export const askBeforeUnload = registerUnsavedWork

/** Its app state says when an app may end. */
export const subscribeToUnload =
  (_onLeave: () => void, _onEnd: () => void): (() => void) =>
  () => {}
