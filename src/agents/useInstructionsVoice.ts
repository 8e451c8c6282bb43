import {useState} from 'react'
import {getUserFacingMessage} from '@/auth/api/errors'
import {useAuth} from '@/auth/AuthProvider'
import {formatRecordingTime} from '@/voice/capture/drafts'
import {useDictatedField} from '@/voice/useDictatedField'
import {useWorkspacePromptVoice} from '@/voice/useWorkspacePromptVoice'
import {agentsCopy} from './copy'
import {type ReportSpeech, useReportSpeech} from '@/voice/useReportSpeech'

/** Dictation of an agent's instructions, which is added below the typed text. */
export function useInstructionsVoice(
  instructions: string,
  onChange: (instructions: string) => void,
  reportSpeech: ReportSpeech,
) {
  const {apiFetch} = useAuth()
  const [error, setError] = useState('')
  const field = useDictatedField(instructions, onChange)
  const voice = useWorkspacePromptVoice({apiFetch, onText: field.onText})
  useReportSpeech(voice, reportSpeech)
  const {isRecording, isBusy, state} = voice

  async function toggleRecording() {
    if (isBusy && !isRecording) return
    setError('')
    if (!isRecording) field.begin()
    try {
      await (isRecording ? voice.stopRecording() : voice.startRecording())
    } catch (failure) {
      setError(getUserFacingMessage(failure, ''))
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
    toggleRecording: () => void toggleRecording(),
  }
}
