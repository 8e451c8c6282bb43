import {useRef, useState} from 'react'
import {failureText} from '@/auth/api/errors'
import {useAuth} from '@/auth/AuthProvider'
import {formatRecordingTime} from '@/voice/capture/drafts'
import {appendVoiceText, type Dictation, hearDictated} from '@/voice/dictatedText'
import {useWorkspacePromptVoice} from '@/workspaces/useWorkspacePromptVoice'
import {agentsCopy} from './agentsCopy'

/** Dictates an agent's instructions under what was typed. */
export function useInstructionsVoice(
  instructions: string,
  onChange: (instructions: string) => void,
) {
  const {apiFetch} = useAuth()
  const [error, setError] = useState('')
  const dictation = useRef<Dictation | null>(null)
  const voice = useWorkspacePromptVoice({
    apiFetch,
    onText(text, mode) {
      // The last words may come when the recording has ended.
      const now = dictation.current ?? {base: instructions, collected: ''}
      const heard = hearDictated(now, text, mode)
      if (heard === now) return
      if (dictation.current) dictation.current = heard
      onChange(appendVoiceText(heard.base, heard.collected))
    },
  })
  const {isRecording, isBusy, state} = voice

  async function turn() {
    if (isBusy && !isRecording) return
    setError('')
    if (!isRecording) dictation.current = {base: instructions, collected: ''}
    try {
      await (isRecording ? voice.stopRecording() : voice.startRecording())
      if (isRecording) dictation.current = null
    } catch (failure) {
      dictation.current = null
      setError(failureText(failure, ''))
    }
  }

  const idleLabel = instructions.trim() ? agentsCopy.voiceAdd : agentsCopy.voiceDescribe
  const busyLabel = state === 'connecting' ? agentsCopy.preparingMic : agentsCopy.recognizing
  return {
    isRecording,
    isDisabled: isBusy && !isRecording,
    label: isRecording
      ? formatRecordingTime(voice.recordingSeconds)
      : isBusy
        ? busyLabel
        : idleLabel,
    error: error || voice.error,
    turn: () => void turn(),
  }
}
