/** Within this time people tap twice what wants one tap. Nobody reads a question faster. */
export const DOUBLE_TAP_MS = 400
