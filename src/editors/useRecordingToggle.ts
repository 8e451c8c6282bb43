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
 * What a press on a voice button does: the first one listens, the second has the words worked in. What
 * fails is told once, also when nobody has pressed: a connection can break while somebody speaks.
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
  /** From a press on until it has succeeded: the session's error is then the one that the press tells. */
  const isErrorShownByPress = useRef(false)
  const showSessionError = useEffectEvent((text: string) => {
    if (!isErrorShownByPress.current) showAlert(alerts.voiceTitle, text)
  })
  useEffect(() => {
    if (error) showSessionError(error)
  }, [error])

  return async () => {
    const [turn, failed] = isRecording
      ? [stopRecording, alerts.voiceParseFailed]
      : [startRecording, alerts.voiceStartFailed]
    isErrorShownByPress.current = true
    try {
      await turn()
      isErrorShownByPress.current = false
    } catch (failure) {
      showErrorAlert(alerts.voiceTitle, failure, failed)
    }
  }
}
