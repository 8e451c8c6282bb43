import {useEffect, useRef} from 'react'
import {appState} from '@/platform/appState'
import {TaskCompletionAnimation} from './TaskCompletionAnimation'
import {useLatestCallback} from './useLatestCallback'

/**
 * The burst over a task's check in a list. Whoever ticks a task and scrolls on, or puts the phone away, has
 * ticked it, so leaving early counts as the end.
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
