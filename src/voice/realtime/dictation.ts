import type {ToolArguments} from '../capture/types'

/**
 * "append": what was said last. "replace": all that was said since the recording began, in better
 * words; what stood in the field before stays.
 */
export type OnDictatedText = (text: string, mode: 'append' | 'replace') => void

/** Turns what a session hears into text for a field. The model gives its wording with this tool. */
export function createDictation(toolName: string) {
  let isPolished = false
  return {
    begin: () => void (isPolished = false),
    deliverTo: (onText: OnDictatedText) => ({
      onToolCall: (name: string, {text}: ToolArguments) => {
        if (name !== toolName || typeof text !== 'string') return
        isPolished = true
        onText(text, 'replace')
      },
      // The last words are often written down only after the model has worked them in.
      onTranscript: (text: string) => {
        if (!isPolished) onText(text, 'append')
      },
    }),
  }
}
