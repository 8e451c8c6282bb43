import {useIsFocused} from 'expo-router'
import {useEffect, useEffectEvent, useRef} from 'react'
import {failureText} from '@/auth/api/errors'
import {useAuth} from '@/auth/AuthProvider'
import {voiceButtonProps} from '@/editors/voiceButtonProps'
import {showAlert} from '@/platform/alerts'
import {useDictatedField} from '@/voice/useDictatedField'
import {aiScreenCopy} from '../aiScreenCopy'
import {useAssistantPromptVoice} from './useAssistantPromptVoice'

/** The voice button of the composer: what is said is added to what stands in the field. */
export function useChatDictation(draft: string, onChangeDraft: (draft: string) => void) {
  const {apiFetch} = useAuth()
  const field = useDictatedField(draft, onChangeDraft)
  const lastAlerted = useRef<string | null>(null)
  const voice = useAssistantPromptVoice({apiFetch, onText: field.onText})

  /** One failure may be told by the session and by the call that it ended. */
  const alertOnce = (message: string) => {
    if (message === '' || message === lastAlerted.current) return
    lastAlerted.current = message
    showAlert(aiScreenCopy.voiceTitle, message)
  }

  const {error} = voice
  useEffect(() => {
    if (error) alertOnce(error)
    else lastAlerted.current = null
  }, [error])

  // The tab stays there when another one is opened, but nobody expects it to listen on.
  const isFocused = useIsFocused()
  const endUnseen = useEffectEvent(() => {
    if (voice.isRecording) voice.stopRecording().catch(() => {})
    if (voice.state === 'connecting') void voice.cancelRecording()
  })
  useEffect(() => {
    if (!isFocused) endUnseen()
  }, [isFocused])

  async function start() {
    field.begin()
    lastAlerted.current = null
    try {
      await voice.startRecording()
    } catch (failure) {
      alertOnce(failureText(failure, aiScreenCopy.voiceStartFailed))
    }
  }

  async function stop() {
    try {
      await voice.stopRecording()
    } catch (failure) {
      alertOnce(failureText(failure, aiScreenCopy.voiceParseFailed))
    }
  }

  const {status, bars, disabled = false} = voiceButtonProps(voice)
  return {
    status,
    bars,
    disabled,
    toggle: () => {
      if (voice.isRecording) void stop()
      else if (!voice.isBusy) void start()
    },
  }
}
