/** Number of common characters kept before the difference. */
const CONTEXT_LENGTH = 40

/** Trims the beginning that two texts have in common, so that truncated previews show the difference. */
export function trimToFirstDifference(text: string, other: string): string {
  let index = 0
  while (index < text.length && text[index] === other[index]) index += 1
  if (index === text.length && index === other.length) return text
  const line = text.lastIndexOf('\n', index - 1) + 1
  const word = index > CONTEXT_LENGTH ? text.lastIndexOf(' ', index - CONTEXT_LENGTH) + 1 : 0
  const start = Math.max(line, word)
  return start === 0 ? text : `…${text.slice(start)}`
}
