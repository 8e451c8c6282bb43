/** Dictation into a field that may hold text already. */

/** The text with the dictated one on a new line, unless it ends with it. */
export function appendVoiceText(current: string, dictated: string): string {
  const added = dictated.trim()
  if (added === '') return current
  const kept = current.trimEnd()
  if (kept === '') return added
  return kept.endsWith(added) ? current : `${kept}\n${added}`
}

export interface Dictation {
  /** What stood in the field when the recording began. */
  base: string
  /** What this recording has given so far. */
  collected: string
}

/** Each piece rewrites only what was dictated, and never what was typed before. */
export function hearDictated(
  dictation: Dictation,
  text: string,
  mode: 'append' | 'replace' = 'append',
): Dictation {
  const heard = text.trim()
  if (heard === '') return dictation
  const before = mode === 'append' ? dictation.collected : ''
  return {...dictation, collected: [before, heard].filter(Boolean).join('\n')}
}
