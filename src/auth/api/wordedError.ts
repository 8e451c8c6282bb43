/** A failure that says in words for the user what is wrong. Any other exception is for the log. */
export class WordedError extends Error {}
