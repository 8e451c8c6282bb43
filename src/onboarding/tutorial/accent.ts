/** Colour of the tutorial's highlights and buttons, the same in light and dark mode. */
export const TUTORIAL_ACCENT = '#E25F12'
