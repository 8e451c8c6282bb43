import {useState} from 'react'
import {getUserFacingMessage} from '@/auth/api/errors'
import {showErrorAlert} from '@/auth/api/showErrorAlert'
import {useAuth} from '@/auth/AuthProvider'
import {formatRecordingTime} from '@/voice/capture/drafts'
import {useDictatedField} from '@/voice/useDictatedField'
import {type ReportSpeech, useReportSpeech} from '@/voice/useReportSpeech'
import {useWorkspacePromptVoice} from '@/voice/useWorkspacePromptVoice'
import {workspacesCopy} from '../copy'

/** Voice input for the AI prompt. */
export function usePromptVoice(
  prompt: string,
  onChange: (prompt: string) => void,
  reportSpeech: ReportSpeech,
) {
  const {apiFetch} = useAuth()
  const [error, setError] = useState('')
  const field = useDictatedField(prompt, onChange)
  const {startRecording, stopRecording, cancelRecording, ...voice} = useWorkspacePromptVoice({
    apiFetch,
    onText: field.onText,
  })
  useReportSpeech(voice, reportSpeech)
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
      field.begin()
      setError('')
      try {
        await startRecording()
      } catch (failure) {
        setError(getUserFacingMessage(failure, texts.startFailed))
        showErrorAlert(texts.voiceInput, failure, texts.startFailed)
      }
    },
    cancel: () => {
      setError('')
      void cancelRecording()
    },
    finish: async () => {
      if (!isRecording) return
      setError('')
      try {
        await stopRecording()
        if (!field.hasHeard()) setError(texts.recognizeFailed)
      } catch (failure) {
        setError(getUserFacingMessage(failure, texts.recognizeFailed))
      }
    },
  }
}
