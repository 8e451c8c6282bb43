/** So many letters of what both have in common show where in the text the difference is. */
const CONTEXT_LENGTH = 40

/** A text from where it differs from another, so that two cut previews of long texts don't look the same. */
export function trimToFirstDifference(text: string, other: string): string {
  let place = 0
  while (place < text.length && text[place] === other[place]) place += 1
  if (place === text.length && place === other.length) return text
  const line = text.lastIndexOf('\n', place - 1) + 1
  const word = place > CONTEXT_LENGTH ? text.lastIndexOf(' ', place - CONTEXT_LENGTH) + 1 : 0
  const start = Math.max(line, word)
  return start === 0 ? text : `…${text.slice(start)}`
}
