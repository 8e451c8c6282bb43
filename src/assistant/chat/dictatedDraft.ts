/** A message that is typed and dictated at once: neither takes away what the other has written. */
export interface DictatedDraft {
  before: string
  dictated: string
  after: string
  /** The dictated words were changed by hand, so the model's wording of them comes too late. */
  isEdited: boolean
}

export const beginDictation = (draft: string): DictatedDraft => ({
  before: draft,
  dictated: '',
  after: '',
  isEdited: false,
})

export function textOfDraft({before, dictated, after}: DictatedDraft): string {
  const typed = before.trimEnd()
  if (dictated === '') return before + after
  return (typed ? `${typed}\n` : '') + dictated + after
}

/** What stands in the field now, where somebody may have typed since the last words came. */
export function withTyping(draft: DictatedDraft, text: string): DictatedDraft {
  if (text === textOfDraft(draft)) return draft
  const at = draft.dictated === '' ? -1 : text.lastIndexOf(draft.dictated)
  if (at < 0) return {...beginDictation(text), isEdited: draft.isEdited || draft.dictated !== ''}
  const after = text.slice(at + draft.dictated.length)
  return {...draft, before: text.slice(0, at), after}
}

export function withSpeech(
  draft: DictatedDraft,
  speech: string,
  mode: 'append' | 'replace',
): DictatedDraft {
  const text = speech.trim()
  if (text === '' || (mode === 'replace' && draft.isEdited)) return draft
  const isNext = mode === 'append' && draft.dictated !== ''
  return {...draft, dictated: isNext ? `${draft.dictated}\n${text}` : text}
}
