import {useKeepAwake} from '@/platform/keepAwake'
import {createDictationHandlers, type OnDictatedText} from './dictatedText'
import type {SmartCaptureVoiceOptions} from './realtime/engine'
import {type SmartCaptureVoiceControls, useSmartCaptureVoice} from './useSmartCaptureVoice'

type SessionOptions = Omit<SmartCaptureVoiceOptions, 'onToolCall' | 'onTranscript'>

interface DictationOptions extends SessionOptions {
  /** The tool with which the model sends its improved wording. */
  toolName: string
  onText: OnDictatedText
}

/** Dictates into a text field. */
export function useDictation({
  toolName,
  onText,
  ...options
}: DictationOptions): SmartCaptureVoiceControls {
  const voice = useSmartCaptureVoice({...options, ...createDictationHandlers(toolName, onText)})
  useKeepAwake('tandeo-dictation', voice.isRecording)
  return voice
}
