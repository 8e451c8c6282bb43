/** A text that is typed and dictated at once: neither takes away what the other has written. */
export interface DictatedText {
  before: string
  dictated: string
  after: string
  /** The dictated words were changed by hand, so the model's wording of them comes too late. */
  isEdited: boolean
  /** The model's wording stands here; what it has worked in is often written down only later. */
  isPolished: boolean
}

export const beginDictation = (typed: string): DictatedText => ({
  before: typed,
  dictated: '',
  after: '',
  isEdited: false,
  isPolished: false,
})

/** What was said stands on a new line, unless the typed text ends with it. */
export function getFieldText({before, dictated, after}: DictatedText): string {
  const typed = before.trimEnd()
  if (typed.endsWith(dictated)) return before + after
  return (typed ? `${typed}\n` : '') + dictated + after
}

/** What stands in the field now, where somebody may have typed since the last words came. */
export function mergeTypedText(dictation: DictatedText, text: string): DictatedText {
  if (text === getFieldText(dictation)) return dictation
  const {dictated, isEdited} = dictation
  const at = dictated === '' ? -1 : text.lastIndexOf(dictated)
  if (at < 0) {
    const isChanged = isEdited || dictated !== ''
    return {...dictation, before: text, dictated: '', after: '', isEdited: isChanged}
  }
  return {...dictation, before: text.slice(0, at), after: text.slice(at + dictated.length)}
}

export function mergeDictatedText(
  dictation: DictatedText,
  speech: string,
  mode: 'append' | 'replace',
): DictatedText {
  const text = speech.trim()
  const {dictated, isEdited, isPolished} = dictation
  if (text === '') return dictation
  if (mode === 'replace') {
    return isEdited ? dictation : {...dictation, dictated: text, isPolished: true}
  }
  if (isPolished) return dictation
  return {...dictation, dictated: dictated ? `${dictated}\n${text}` : text}
}
