import {useEffect, useRef} from 'react'
import {appState} from '@/platform/appState'
import {TaskCompletionAnimation} from './TaskCompletionAnimation'
import {useLatestCallback} from './useLatestCallback'

/**
 * The animation over a task's checkbox in a list. If it is interrupted by scrolling on or leaving the app,
 * `onEnd` is called at once, since the user has completed the task.
 */
export function CompletionBurst({onEnd}: {onEnd: () => void}) {
  const hasEnded = useRef(false)
  const end = useLatestCallback(() => {
    if (hasEnded.current) return
    hasEnded.current = true
    onEnd()
  })
  useEffect(() => {
    const stopListening = appState.subscribe(state => {
      if (state === 'background') end()
    })
    return () => {
      stopListening()
      end()
    }
  }, [end])
  return <TaskCompletionAnimation onComplete={end} />
}
