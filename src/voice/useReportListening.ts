import {useEffect} from 'react'
import type {SmartCaptureVoiceControls} from './useSmartCaptureVoice'

/** Tells whoever saves, sends or leaves a dictated text that its last words are still to come. */
export function useReportListening(
  {state}: Pick<SmartCaptureVoiceControls, 'state'>,
  tell: (isListening: boolean) => void,
) {
  const isListening = state === 'recording' || state === 'parsing'
  useEffect(() => {
    if (!isListening) return
    tell(true)
    return () => tell(false)
  }, [isListening, tell])
}
