import type {ApiFetch} from '@/auth/types'
import type {OnDictatedText} from '@/voice/dictatedText'
import {buildAssistantPromptDictationSessionUpdate} from '@/voice/realtime/sessionUpdates'
import {useDictation} from '@/voice/useDictation'
import {aiScreenCopy} from '../copy'

interface AssistantPromptVoiceOptions {
  apiFetch: ApiFetch
  onText: OnDictatedText
}

/**
 * Dictation for a question to the assistant. The AI model only transcribes it and neither answers
 * nor sends it.
 */
export const useAssistantPromptVoice = (options: AssistantPromptVoiceOptions) =>
  useDictation({
    ...options,
    toolName: 'setAssistantPrompt',
    buildSessionUpdate: buildAssistantPromptDictationSessionUpdate,
    failedText: aiScreenCopy.voiceFailed,
    outlastsOwner: true,
  })
