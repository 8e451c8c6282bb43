import {useRef, useState} from 'react'
import {shouldAnimateTaskCompletion} from './theme/taskCompletion'

type Subject = string | number

/**
 * Completes a task after its animation has ended, but reopens it at once. If a view switches between tasks,
 * pass the task's ID as `subject`, so that the animation stays with its task.
 */
export function useTaskCompletionAnimation(
  isDone: boolean,
  onToggle: () => void | Promise<unknown>,
  subject: Subject = '',
) {
  const [animatingFor, setAnimatingFor] = useState<Subject | null>(null)
  // Also a ref, because quick presses can happen before the next render.
  const startedFor = useRef<Subject | null>(null)
  return {
    isBursting: animatingFor === subject,
    press: () => {
      if (startedFor.current === subject) return
      if (!shouldAnimateTaskCompletion(isDone)) {
        void onToggle()
        return
      }
      startedFor.current = subject
      setAnimatingFor(subject)
    },
    end: () => {
      const stop = () => {
        if (startedFor.current === subject) startedFor.current = null
        setAnimatingFor(now => (now === subject ? null : now))
      }
      // The task may have been completed elsewhere during the animation. Toggling would reopen it.
      const toggled = isDone ? undefined : onToggle()
      // An occurrence changes only when the service has answered. Until then it stays checked.
      if (toggled) void toggled.then(stop, stop)
      else stop()
    },
  }
}
