import type {ToolArguments} from '../capture/types'

/**
 * "append": what was said last. "replace": all that was said since the recording began, in better
 * words; what stood in the field before stays.
 */
export type OnDictatedText = (text: string, mode: 'append' | 'replace') => void

/** Turns what a session hears into text for a field. The model gives its wording with this tool. */
export const createDictationHandlers = (toolName: string, onText: OnDictatedText) => ({
  onToolCall: (name: string, {text}: ToolArguments) => {
    if (name === toolName && typeof text === 'string') onText(text, 'replace')
  },
  onTranscript: (text: string) => onText(text, 'append'),
})
