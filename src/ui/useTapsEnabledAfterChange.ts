import {useEffect, useState} from 'react'
import {DOUBLE_TAP_MS} from '@/platform/doubleTap'

/**
 * False for a moment after one question has taken another's place: its buttons lie under the same finger,
 * and the second tap of two would answer what nobody has read.
 */
export function useTapsEnabledAfterChange(question: string | number | boolean): boolean {
  const [standing, setStanding] = useState<string | number | boolean | null>(null)
  useEffect(() => {
    const timer = setTimeout(() => setStanding(question), DOUBLE_TAP_MS)
    return () => clearTimeout(timer)
  }, [question])
  return standing === question
}
