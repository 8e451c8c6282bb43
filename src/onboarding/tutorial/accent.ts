/** What the tutorial points at and lets the user begin, in either mode. */
export const TUTORIAL_ACCENT = '#E25F12'
