import {normalizeApiUrl} from '@/auth/api/errors'
import {REALTIME_URL} from '@/auth/api/settings'
import {isLocal} from '@/data/sync/socketUrl'

/**
 * Returns the socket URL that the diagnostics show. This is the URL set at build time, unless that
 * is local and the API isn't.
 */
export function getNotificationSocketUrl(
  apiUrl: string,
  buildTimeUrl: string = REALTIME_URL,
): string {
  const url = buildTimeUrl.trim()
  const [isBuiltInLocal, isServiceLocal] = [isLocal(url), isLocal(apiUrl)]
  const areKnown = isBuiltInLocal !== null && isServiceLocal !== null
  return areKnown && (isServiceLocal || !isBuiltInLocal)
    ? normalizeApiUrl(url)
    : `${normalizeApiUrl(apiUrl)}/ws`
}
