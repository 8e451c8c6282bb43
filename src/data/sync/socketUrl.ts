const LOCAL_HOSTS = ['localhost', '127.0.0.1', '0.0.0.0']

/** Whether the address leads to this machine; null when it is none. */
export function isLocal(url: string): boolean | null {
  try {
    return LOCAL_HOSTS.includes(new URL(url).hostname)
  } catch {
    return null
  }
}

export const withoutSlashes = (url: string) => url.replace(/\/+$/, '')

/**
 * The realtime connection's address: the first one given that lies where the service lies, this machine
 * or the network, else "/ws" under the service's own address.
 */
export function getRealtimeSocketUrl(
  apiUrl: string,
  candidates: readonly (string | null | undefined)[] = [],
): string {
  const candidate = candidates.map(url => url?.trim()).find(Boolean)
  const place = candidate ? isLocal(candidate) : null
  return candidate && place !== null && place === isLocal(apiUrl)
    ? withoutSlashes(candidate)
    : `${withoutSlashes(apiUrl)}/ws`
}
