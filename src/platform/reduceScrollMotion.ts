/** Not needed on Android, which disables animations itself when the user has turned them off. */
export const reduceScrollMotion = () => {}
