import {useIsFocused} from 'expo-router'
import {useEffect, useEffectEvent} from 'react'
import {useAuth} from '@/auth/AuthProvider'
import {useVoiceTurn} from '@/editors/useVoiceTurn'
import {voiceButtonProps} from '@/editors/voiceButtonProps'
import {useDictatedField} from '@/voice/useDictatedField'
import {aiScreenCopy} from '../copy'
import {useAssistantPromptVoice} from './useAssistantPromptVoice'

/** The voice button of the composer: what is said is added to what stands in the field. */
export function useChatDictation(draft: string, onChangeDraft: (draft: string) => void) {
  const {apiFetch} = useAuth()
  const field = useDictatedField(draft, onChangeDraft)
  const voice = useAssistantPromptVoice({apiFetch, onText: field.onText})
  const turn = useVoiceTurn(voice, aiScreenCopy)

  // The tab stays there when another one is opened, but nobody expects it to listen on.
  const isFocused = useIsFocused()
  const endUnseen = useEffectEvent(() => {
    if (voice.isRecording) voice.stopRecording().catch(() => {})
    if (voice.state === 'connecting') void voice.cancelRecording()
  })
  useEffect(() => {
    if (!isFocused) endUnseen()
  }, [isFocused])

  const {status, bars, disabled = false} = voiceButtonProps(voice)
  return {
    status,
    bars,
    disabled,
    toggle: () => {
      if (!voice.isRecording) field.begin()
      void turn()
    },
  }
}
