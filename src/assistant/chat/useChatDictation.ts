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

/** The voice button of the composer: what is said is added to what stands in the field, and sent with it. */
export function useChatDictation(
  {draft, sessionId}: ConversationState,
  conversation: Conversation,
) {
  const {apiFetch} = useAuth()
  const field = useDictatedField(draft, conversation.setDraft, () => conversation.get().draft)
  const voice = useAssistantPromptVoice({apiFetch, onText: field.onText})
  const turn = useRecordingToggle(voice, aiScreenCopy)

  // The tab stays there when another one is opened, but nobody expects it to listen on.
  const isFocused = useIsFocused()
  const endUnseen = useEffectEvent(() => {
    void voice.flushSpeech()
    if (voice.state === 'connecting') void voice.cancelRecording()
  })
  useEffect(() => {
    if (!isFocused) endUnseen()
  }, [isFocused])

  const {isWaiting, runAfterSpeech} = useFlushSpeech(sessionId, voice.flushSpeech, () => {
    void conversation.sendChat()
  })

  const {status, bars, disabled = false} = voiceButtonProps(voice)
  return {
    /** The question waits for its last words. */
    isSending: isWaiting,
    send: runAfterSpeech,
    status,
    bars,
    disabled,
    toggle: () => {
      if (!voice.isRecording) field.begin()
      void turn()
    },
  }
}
