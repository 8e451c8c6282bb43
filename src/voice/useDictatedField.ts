import {useEffect, useRef} from 'react'
import {beginDictation, getFieldText, mergeDictatedText, mergeTypedText} from './dictatedText'
import type {OnDictatedText} from './realtime/dictation'

/** Puts what is said into a field in which somebody may type meanwhile. */
export function useDictatedField(
  value: string,
  onChange: (value: string) => void,
  /** For a text that outlasts the field. */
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
    /** A new recording begins below what stands in the field. */
    begin: () => void (dictation.current = beginDictation(read())),
    hasHeard: () => dictation.current.dictated !== '' || dictation.current.isEdited,
  }
}
