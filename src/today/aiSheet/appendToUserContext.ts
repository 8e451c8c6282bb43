/** Appends a chip's text to the user's own. */
export function appendToUserContext(text: string, wish: string): string {
  const typed = text.trim()
  return typed ? `${typed}; ${wish}` : wish
}
