/** Not needed on Android, which scrolls the focused field into view. */
export const keepFocusAboveBar = () => {}
