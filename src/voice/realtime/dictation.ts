import type {ToolArguments} from '../capture/types'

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
