import {useRef, useState} from 'react'
import {shouldAnimateTaskCompletion} from './theme/taskCompletion'

type Subject = string | number

/**
 * Completes a task after its animation has ended, but reopens it at once. If a view switches between tasks,
 * pass the task's ID as `subject`, so that the animation stays with its task.
 */
export function useTaskCompletionAnimation(
  isDone: boolean,
  onToggle: () => void,
  subject: Subject = '',
) {
  const [animatingFor, setAnimatingFor] = useState<Subject | null>(null)
  // Also a ref, because quick presses can happen before the next render.
  const startedFor = useRef<Subject | null>(null)
  return {
    isBursting: animatingFor === subject,
    press: () => {
      if (startedFor.current === subject) return
      if (!shouldAnimateTaskCompletion(isDone)) return onToggle()
      startedFor.current = subject
      setAnimatingFor(subject)
    },
    end: () => {
      startedFor.current = null
      setAnimatingFor(null)
      // The task may have been completed elsewhere during the animation. Toggling would reopen it.
      if (!isDone) onToggle()
    },
  }
}
