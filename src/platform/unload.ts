/** A phone ends an app without asking anybody. */
export const askBeforeUnload = (): (() => void) => () => {}
