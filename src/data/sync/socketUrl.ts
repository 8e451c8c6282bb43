import {normalizeApiUrl} from '@/auth/api/errors'

const LOCAL_HOSTS = ['localhost', '127.0.0.1', '0.0.0.0']

/** Returns whether the URL's host is this machine; null for an invalid URL. */
export function isLocal(url: string): boolean | null {
  try {
    return LOCAL_HOSTS.includes(new URL(url).hostname)
  } catch {
    return null
  }
}

/**
 * Returns the URL of the realtime connection. The first candidate is used if it and the API are both local or
 * both remote; otherwise it is "/ws" below the API's URL.
 */
export function getRealtimeSocketUrl(
  apiUrl: string,
  candidates: readonly (string | null | undefined)[] = [],
): string {
  const candidate = candidates.map(url => url?.trim()).find(Boolean)
  const isCandidateLocal = candidate ? isLocal(candidate) : null
  return candidate && isCandidateLocal !== null && isCandidateLocal === isLocal(apiUrl)
    ? normalizeApiUrl(candidate)
    : `${normalizeApiUrl(apiUrl)}/ws`
}
