/** What was typed, and the wish of a pressed chip after it. */
export function appendToUserContext(text: string, wish: string): string {
  const typed = text.trim()
  return typed ? `${typed}; ${wish}` : wish
}
