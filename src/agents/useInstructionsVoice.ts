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
  const field = useDictatedField(instructions, onChange)
  const voice = useWorkspacePromptVoice({apiFetch, onText: field.onText})
  useReportSpeech(voice, reportSpeech)
  const {isRecording, isBusy, state} = voice

  const idleLabel = instructions.trim() ? agentsCopy.voiceAdd : agentsCopy.voiceDescribe
  const busyLabel = state === 'connecting' ? agentsCopy.preparingMic : agentsCopy.recognizing
  return {
    isRecording,
    isDisabled: isBusy,
    label: isRecording
      ? formatRecordingTime(voice.recordingSeconds)
      : isBusy
        ? busyLabel
        : idleLabel,
    error: voice.error,
    toggleRecording: () => {
      if (!isRecording) field.begin()
      // Errors are shown through `voice.error`.
      ;(isRecording ? voice.stopRecording() : voice.startRecording()).catch(() => {})
    },
  }
}
