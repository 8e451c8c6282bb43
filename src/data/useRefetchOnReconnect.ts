import {useEffect} from 'react'
import {systemClock} from '@/platform/clock'
import {createRetryScheduler} from '@/platform/createRetryScheduler'
import {useDataSelector} from './context'

/**
 * Reads at once, and again whenever the connection comes back, since the app may have started without. It may
 * also stand while the service answers nothing else for a moment.
 */
export function useRefetchOnReconnect(read: (() => Promise<unknown>) | null) {
  const subscribeRealtime = useDataSelector(data => data.subscribeRealtime)
  useEffect(() => {
    if (!read) return
    const ask = () => void read().then(retries.reset, retries.scheduleRetry)
    const retries = createRetryScheduler(ask, systemClock)
    ask()
    const stopListening = subscribeRealtime('connect', ask)
    return () => {
      stopListening()
      retries.stop()
    }
  }, [read, subscribeRealtime])
}
