import {deviceFacts} from '@/platform/deviceFacts'
import {normalizeApiUrl} from './errors'
import {NATIVE_API_URL, isNativeRelease} from './settings'

const LOCAL_HOSTS = ['localhost', '127.0.0.1', '0.0.0.0', '::1']

export function parseUrl(value: string): URL | null {
  try {
    return new URL(value)
  } catch {
    return null
  }
}

/** URLs write IPv6 hosts in brackets. */
const bareHost = (host: string) => host.toLowerCase().replace(/^\[(.*)\]$/, '$1')

const isLocalHost = (host: string) => LOCAL_HOSTS.includes(bareHost(host))

const isPrivateNetworkHost = (host: string) => {
  if (host.startsWith('10.') || host.startsWith('192.168.')) return true
  const parts = host.split('.')
  const second = Number(parts[1])
  return parts.length === 4 && parts[0] === '172' && second >= 16 && second <= 31
}

/**
 * Returns whether sign-in providers reject the host as local or private. They accept names ending in
 * ".local".
 */
export const isPrivateProviderHost = (host: string): boolean =>
  isLocalHost(host) || isPrivateNetworkHost(bareHost(host))

export const isPrivateOrLocalHost = (host: string): boolean =>
  isPrivateProviderHost(host) || bareHost(host).endsWith('.local')

export function validateNativeApiUrl({
  value,
  isNativeRelease,
}: {
  value: string | undefined
  isNativeRelease: boolean
}): string {
  const trimmed = value?.trim() ?? ''
  if (trimmed === '') {
    if (!isNativeRelease) return ''
    throw new Error('NATIVE_API_URL is required for a native release build')
  }
  const url = parseUrl(trimmed)
  if (!url) throw new Error('NATIVE_API_URL must be a valid absolute URL')
  if (isNativeRelease) {
    if (url.protocol !== 'https:')
      throw new Error('NATIVE_API_URL must use HTTPS for a native release build')
    if (isPrivateOrLocalHost(url.hostname))
      throw new Error('NATIVE_API_URL must use a public host for a native release build')
  }
  return trimmed
}

/** Returns the host name of the development server, which phones in the same network can reach. */
export function getDevServerHost(
  candidates: readonly (string | null | undefined)[] = [deviceFacts.devServerHost],
): string | null {
  for (const candidate of candidates) {
    if (!candidate) continue
    const url = parseUrl(candidate.includes('://') ? candidate : `http://${candidate}`)
    const host = url ? url.hostname : (candidate.split('/')[0]?.split(':')[0]?.trim() ?? '')
    if (host !== '' && host !== 'localhost') return host
  }
  return null
}

/** On a phone, "localhost" is the phone itself, so it is replaced by the development server's host. */
export function resolveNativeDevApiUrl(value: string, devServerHost = getDevServerHost): string {
  const normalized = normalizeApiUrl(value)
  const url = parseUrl(normalized)
  if (!url || !isLocalHost(url.hostname)) return normalized
  const host = devServerHost()
  if (host === null) return normalized
  url.hostname = host
  return normalizeApiUrl(url.href)
}

/** Returns the API URL of this build. Throws if it is missing or not allowed in a release build. */
export const getConfiguredApiUrl = (): string =>
  resolveNativeDevApiUrl(validateNativeApiUrl({value: NATIVE_API_URL, isNativeRelease}))

/**
 * Returns whether `url` belongs to our API. Compares parsed URLs, since "https://api.example@elsewhere"
 * only looks like ours.
 */
export function isApiRequestUrl(url: string, apiUrl: string): boolean {
  const target = parseUrl(url)
  const api = parseUrl(apiUrl)
  if (!target || !api || target.username !== '' || target.password !== '') return false
  const base = normalizeApiUrl(api.href)
  const address = `${target.protocol}//${target.host}${target.pathname}`
  return address === base || address.startsWith(`${base}/`)
}
