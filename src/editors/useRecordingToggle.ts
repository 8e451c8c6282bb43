import {useEffect, useEffectEvent, useRef} from 'react'
import {showErrorAlert} from '@/auth/api/showErrorAlert'
import {showAlert} from '@/platform/alerts'
import type {SmartCaptureVoiceControls} from '@/voice/useSmartCaptureVoice'

interface VoiceAlerts {
  voiceTitle: string
  voiceStartFailed: string
  voiceParseFailed: string
}

/**
 * Returns the press handler of a voice button: the first press starts recording, the second one processes the speech.
 * Each error is shown once, including errors between presses, such as a lost connection.
 */
export function useRecordingToggle(
  {
    error,
    isRecording,
    startRecording,
    stopRecording,
  }: Pick<SmartCaptureVoiceControls, 'error' | 'isRecording' | 'startRecording' | 'stopRecording'>,
  alerts: VoiceAlerts,
): () => Promise<void> {
  /** True from a press until it has succeeded. The press then shows the session's error itself. */
  const isErrorShownByPress = useRef(false)
  const showSessionError = useEffectEvent((text: string) => {
    if (!isErrorShownByPress.current) showAlert(alerts.voiceTitle, text)
  })
  useEffect(() => {
    if (error) showSessionError(error)
  }, [error])

  return async () => {
    const [toggle, fallbackMessage] = isRecording
      ? [stopRecording, alerts.voiceParseFailed]
      : [startRecording, alerts.voiceStartFailed]
    isErrorShownByPress.current = true
    try {
      await toggle()
      isErrorShownByPress.current = false
    } catch (failure) {
      showErrorAlert(alerts.voiceTitle, failure, fallbackMessage)
    }
  }
}
