import {useIsFocused} from 'expo-router'
import {useEffect, useEffectEvent} from 'react'
import {useAuth} from '@/auth/AuthProvider'
import {useRecordingToggle} from '@/editors/useRecordingToggle'
import {useFlushSpeech} from '@/editors/useFlushSpeech'
import {voiceButtonProps} from '@/editors/voiceButtonProps'
import {useDictatedField} from '@/voice/useDictatedField'
import {aiScreenCopy} from '../copy'
import type {Conversation, ConversationState} from './conversation'
import {useAssistantPromptVoice} from './useAssistantPromptVoice'

/**
 * Dictation for the composer: spoken text is added to the draft, and sending waits for the last
 * words.
 */
export function useChatDictation(
  {draft, sessionId}: ConversationState,
  conversation: Conversation,
) {
  const {apiFetch} = useAuth()
  const field = useDictatedField(draft, conversation.setDraft, () => conversation.get().draft)
  const voice = useAssistantPromptVoice({apiFetch, onText: field.onText})
  const toggleRecording = useRecordingToggle(voice, aiScreenCopy)

  // The AI tab stays mounted when the user switches to another one, so end the recording here.
  const isFocused = useIsFocused()
  const endRecording = useEffectEvent(() => {
    void voice.flushSpeech()
    if (voice.state === 'connecting') void voice.cancelRecording()
  })
  useEffect(() => {
    if (!isFocused) endRecording()
  }, [isFocused])

  const {isWaiting, runAfterSpeech} = useFlushSpeech(sessionId, voice.flushSpeech, () => {
    void conversation.sendChat()
  })

  const {status, bars, disabled = false} = voiceButtonProps(voice)
  return {
    /** True while sending waits for the last spoken words. */
    isSending: isWaiting,
    send: runAfterSpeech,
    status,
    bars,
    disabled,
    toggle: () => {
      if (!voice.isRecording) field.begin()
      void toggleRecording()
    },
  }
}
