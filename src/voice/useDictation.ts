import {useKeepAwake} from '@/platform/keepAwake'
import {createDictationHandlers, type OnDictatedText} from './realtime/dictation'
import type {SmartCaptureVoiceOptions} from './realtime/engine'
import {type SmartCaptureVoiceControls, useSmartCaptureVoice} from './useSmartCaptureVoice'

type SessionOptions = Omit<SmartCaptureVoiceOptions, 'onToolCall' | 'onTranscript'>

interface DictationOptions extends SessionOptions {
  /** With this tool the model gives its wording of all that was said. */
  toolName: string
  onText: OnDictatedText
}

/** Fills a text field with what the user says. */
export function useDictation({
  toolName,
  onText,
  ...options
}: DictationOptions): SmartCaptureVoiceControls {
  const voice = useSmartCaptureVoice({...options, ...createDictationHandlers(toolName, onText)})
  useKeepAwake('tandeo-dictation', voice.isRecording)
  return voice
}
