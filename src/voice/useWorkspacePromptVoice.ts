import type {ApiFetch} from '@/auth/types'
import {systemCopy} from '@/i18n/systemCopy'
import type {OnDictatedText} from './dictatedText'
import {buildWorkspacePromptDictationSessionUpdate} from './realtime/sessionUpdates'
import {useDictation} from './useDictation'
import type {SmartCaptureVoiceControls} from './useSmartCaptureVoice'

interface WorkspacePromptVoiceOptions {
  apiFetch: ApiFetch
  onText: OnDictatedText
}

/** Dictates the description of a new project or agent. */
export const useWorkspacePromptVoice = (
  options: WorkspacePromptVoiceOptions,
): Omit<SmartCaptureVoiceControls, 'submitInputImageResponse'> => ({
  ...useDictation({
    ...options,
    toolName: 'setWorkspacePrompt',
    buildSessionUpdate: buildWorkspacePromptDictationSessionUpdate,
    isTranscriptEnough: true,
    failedText: systemCopy.voiceInputFailed,
  }),
  // Typed text is already in the field.
  parseText: async () => {},
})
