import {useEffect} from 'react'
import {systemClock} from '@/platform/clock'
import {createRetryScheduler} from '@/platform/createRetryScheduler'
import {useDataSelector} from './context'

/**
 * Calls `read` on mount and after every reconnect, since the app may have started offline. Failed reads are
 * retried, because requests can fail even while the realtime connection is open.
 */
export function useRefetchOnReconnect(read: (() => Promise<unknown>) | null) {
  const subscribeRealtime = useDataSelector(data => data.subscribeRealtime)
  useEffect(() => {
    if (!read) return
    const readWithRetry = () => void read().then(retries.reset, retries.scheduleRetry)
    const retries = createRetryScheduler(readWithRetry, systemClock)
    readWithRetry()
    const stopListening = subscribeRealtime('connect', readWithRetry)
    return () => {
      stopListening()
      retries.stop()
    }
  }, [read, subscribeRealtime])
}
