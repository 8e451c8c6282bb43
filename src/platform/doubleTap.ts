/** The longest time between the two taps of a double tap. Too short to read a question and answer it. */
export const DOUBLE_TAP_MS = 400
