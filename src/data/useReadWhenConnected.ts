import {useEffect} from 'react'
import {useDataSelector} from './context'

/** Reads at once, and again whenever the connection comes back, since the app may have started without. */
export function useReadWhenConnected(read: (() => Promise<unknown>) | null) {
  const subscribeRealtime = useDataSelector(data => data.subscribeRealtime)
  useEffect(() => {
    if (!read) return
    // What fails now is read with the next connection.
    const ask = () => void read().catch(() => {})
    ask()
    return subscribeRealtime('connect', ask)
  }, [read, subscribeRealtime])
}
