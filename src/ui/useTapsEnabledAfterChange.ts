import {useEffect, useState} from 'react'
import {DOUBLE_TAP_MS} from '@/platform/doubleTap'

/**
 * Returns false for a moment after `question` changes. The new buttons are in the same place, so the second
 * tap of a double tap would answer a question that the user hasn't read.
 */
export function useTapsEnabledAfterChange(question: string | number | boolean): boolean {
  const [settledQuestion, setSettledQuestion] = useState<string | number | boolean | null>(null)
  useEffect(() => {
    const timer = setTimeout(() => setSettledQuestion(question), DOUBLE_TAP_MS)
    return () => clearTimeout(timer)
  }, [question])
  return settledQuestion === question
}
