import {useRef, useState} from 'react'
import {shouldAnimateTaskCompletion} from './theme/taskCompletion'

type Subject = string | number

/**
 * A tick shows its burst first and counts when that has ended; unticking doesn't wait. Where a view goes on
 * to something else meanwhile, the burst stays with its subject.
 */
export function useTaskCompletionAnimation(
  isDone: boolean,
  onToggle: () => void,
  subject: Subject = '',
) {
  const [burstingFor, setBurstingFor] = useState<Subject | null>(null)
  // Quick presses come before the first one has been drawn.
  const begunFor = useRef<Subject | null>(null)
  return {
    isBursting: burstingFor === subject,
    press: () => {
      if (begunFor.current === subject) return
      if (!shouldAnimateTaskCompletion(isDone)) return onToggle()
      begunFor.current = subject
      setBurstingFor(subject)
    },
    end: () => {
      begunFor.current = null
      setBurstingFor(null)
      // It may have been done elsewhere meanwhile; toggling would undo that.
      if (!isDone) onToggle()
    },
  }
}
