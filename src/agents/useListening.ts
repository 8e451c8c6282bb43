import {useEffect} from 'react'
import type {SmartCaptureVoiceControls} from '@/voice/useSmartCaptureVoice'

/** Tells whoever saves or sends a dictated text to wait for its last words. */
export function useListening(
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
