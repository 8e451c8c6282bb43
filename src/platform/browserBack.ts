/** Not needed on Android, where open dialogs receive the back key. */
export const interceptBrowserBack = () => () => {}
