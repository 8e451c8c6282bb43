import {useEffect, useEffectEvent, useRef} from 'react'
import {tellFailure} from '@/auth/api/tellFailure'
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
export function useVoiceTurn(
  {
    error,
    isRecording,
    startRecording,
    stopRecording,
  }: Pick<SmartCaptureVoiceControls, 'error' | 'isRecording' | 'startRecording' | 'stopRecording'>,
  alerts: VoiceAlerts,
): () => Promise<void> {
  /** From a press on until it has succeeded: the session's error is then the one that the press tells. */
  const isToldByPress = useRef(false)
  const tellBreak = useEffectEvent((text: string) => {
    if (!isToldByPress.current) showAlert(alerts.voiceTitle, text)
  })
  useEffect(() => {
    if (error) tellBreak(error)
  }, [error])

  return async () => {
    const [turn, failed] = isRecording
      ? [stopRecording, alerts.voiceParseFailed]
      : [startRecording, alerts.voiceStartFailed]
    isToldByPress.current = true
    try {
      await turn()
      isToldByPress.current = false
    } catch (failure) {
      tellFailure(alerts.voiceTitle, failure, failed)
    }
  }
}
