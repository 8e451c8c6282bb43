/** A phone ends an app without asking anybody. */
export const askBeforeUnload =
  (_isUnsaved: () => boolean): (() => void) =>
  () => {}

/** Its app state says when an app may end. */
export const subscribeToUnload =
  (_onLeave: () => void, _onEnd: () => void): (() => void) =>
  () => {}
