import {useEffect, useState} from 'react'
import type {SmartCaptureVoiceControls} from './useSmartCaptureVoice'

type FlushSpeech = SmartCaptureVoiceControls['flushSpeech']

/** Receives how to end the dictation of a field; null once nothing is being said or recognized. */
export type ReportSpeech = (flushSpeech: FlushSpeech | null) => void

/** Reports a field's dictation to the form around it, which sends or saves the text. */
export function useReportSpeech(
  {state, flushSpeech}: Pick<SmartCaptureVoiceControls, 'state' | 'flushSpeech'>,
  report: ReportSpeech,
) {
  const isListening = state === 'recording' || state === 'parsing'
  useEffect(() => {
    if (!isListening) return
    report(flushSpeech)
    return () => report(null)
  }, [isListening, flushSpeech, report])
}

/**
 * Collects a field's dictation in the form that contains it; the counterpart of `useReportSpeech`.
 */
export function useFieldDictation() {
  const [field, setField] = useState<{flushSpeech: FlushSpeech} | null>(null)
  const [reportSpeech] = useState(
    (): ReportSpeech => flushSpeech => setField(flushSpeech && {flushSpeech}),
  )
  return {
    isListening: field !== null,
    flushSpeech: () => field?.flushSpeech() ?? null,
    reportSpeech,
  }
}
