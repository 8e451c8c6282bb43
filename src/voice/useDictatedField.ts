import {useEffect, useRef} from 'react'
import {
  beginDictation,
  getFieldText,
  mergeDictatedText,
  mergeTypedText,
  type OnDictatedText,
} from './dictatedText'

/** Inserts dictated text into a field that can be edited at the same time. */
export function useDictatedField(
  value: string,
  onChange: (value: string) => void,
  /** Set if the text outlives the field; returns its current value. */
  readPersistedText?: () => string,
) {
  const dictation = useRef(beginDictation(value))
  const latest = useRef(value)
  useEffect(() => {
    latest.current = value
  }, [value])
  const read = () => readPersistedText?.() ?? latest.current
  const onText: OnDictatedText = (speech, mode) => {
    const typed = mergeTypedText(dictation.current, read())
    dictation.current = mergeDictatedText(typed, speech, mode)
    if (dictation.current === typed) return
    latest.current = getFieldText(dictation.current)
    onChange(latest.current)
  }
  return {
    onText,
    /** Starts a new dictation below the field's current text. */
    begin: () => void (dictation.current = beginDictation(read())),
    hasHeard: () => dictation.current.dictated !== '' || dictation.current.isEdited,
  }
}
