import {useRef, useState} from 'react'
import {failureText} from '@/auth/api/errors'
import {tellFailure} from '@/auth/api/tellFailure'
import {useAuth} from '@/auth/AuthProvider'
import {formatRecordingTime} from '@/voice/capture/drafts'
import {appendVoiceText, type Dictation, hearDictated} from '@/voice/dictatedText'
import {useWorkspacePromptVoice} from '../useWorkspacePromptVoice'
import {workspacesCopy} from '../workspacesCopy'

/** Dictates what the project is to be. */
export function usePromptVoice(prompt: string, onChange: (prompt: string) => void) {
  const {apiFetch} = useAuth()
  const [error, setError] = useState('')
  const dictation = useRef<Dictation | null>(null)
  const {startRecording, stopRecording, cancelRecording, ...voice} = useWorkspacePromptVoice({
    apiFetch,
    onText(text, mode) {
      // The last words may come when the recording has ended.
      const now = dictation.current ?? {base: prompt, collected: ''}
      const heard = hearDictated(now, text, mode)
      if (heard === now) return
      if (dictation.current) dictation.current = heard
      onChange(appendVoiceText(heard.base, heard.collected))
    },
  })
  const {isRecording, isBusy, state} = voice
  const texts = workspacesCopy.voice
  const idleLabel = isBusy ? texts.recognizing : texts.voiceInput
  return {
    isRecording,
    isBusy,
    bars: voice.bars,
    label: isRecording
      ? formatRecordingTime(voice.recordingSeconds)
      : state === 'connecting'
        ? texts.preparingMic
        : idleLabel,
    error: error || voice.error,
    start: async () => {
      if (isRecording || isBusy) return
      dictation.current = {base: prompt, collected: ''}
      setError('')
      try {
        await startRecording()
      } catch (failure) {
        dictation.current = null
        setError(failureText(failure, texts.startFailed))
        tellFailure(texts.voiceInput, failure, texts.startFailed)
      }
    },
    cancel: () => {
      dictation.current = null
      setError('')
      void cancelRecording()
    },
    finish: async () => {
      if (!isRecording) return
      setError('')
      try {
        await stopRecording()
        if (!dictation.current?.collected) setError(texts.recognizeFailed)
      } catch (failure) {
        setError(failureText(failure, texts.recognizeFailed))
      }
      dictation.current = null
    },
  }
}
