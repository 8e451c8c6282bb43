import {REALTIME_URL} from '@/auth/api/settings'
import {isLocal, withoutSlashes} from '@/data/sync/socketUrl'

/**
 * The address that the diagnostics name for notifications: the build's own one, unless it leads to this
 * machine while the service lies elsewhere.
 */
export function getNotificationSocketUrl(apiUrl: string, builtIn: string = REALTIME_URL): string {
  const url = builtIn.trim()
  const [isBuiltInLocal, isServiceLocal] = [isLocal(url), isLocal(apiUrl)]
  const areKnown = isBuiltInLocal !== null && isServiceLocal !== null
  return areKnown && (isServiceLocal || !isBuiltInLocal)
    ? withoutSlashes(url)
    : `${withoutSlashes(apiUrl)}/ws`
}
