import type {ToolArguments} from './capture/types'

/**
 * "append" adds the latest words. "replace" replaces everything dictated in this recording, but not
 * the text that was in the field before.
 */
export type OnDictatedText = (text: string, mode: 'append' | 'replace') => void

/**
 * Returns handlers that pass transcripts and the model's improved wording to a text field.
 * `toolName` is the tool that sends the wording.
 */
export const createDictationHandlers = (toolName: string, onText: OnDictatedText) => ({
  onToolCall: (name: string, {text}: ToolArguments) => {
    if (name === toolName && typeof text === 'string') onText(text, 'replace')
  },
  onTranscript: (text: string) => onText(text, 'append'),
})

/** Merges typed and dictated text in one field, so that neither overwrites the other. */
export interface DictatedText {
  before: string
  dictated: string
  after: string
  /**
   * Set when the dictated text was edited by hand; the model's improved wording is then ignored.
   */
  isEdited: boolean
  /**
   * Set when the model's improved wording was applied. Transcripts that arrive later are already
   * part of it.
   */
  isPolished: boolean
}

export const beginDictation = (typed: string): DictatedText => ({
  before: typed,
  dictated: '',
  after: '',
  isEdited: false,
  isPolished: false,
})

/**
 * Returns the field's text. Dictated text is on a new line, unless the typed text already ends with
 * it.
 */
export function getFieldText({before, dictated, after}: DictatedText): string {
  const typed = before.trimEnd()
  if (typed.endsWith(dictated)) return before + after
  return (typed ? `${typed}\n` : '') + dictated + after
}

/** Updates the typed parts from the field's current text. */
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
