/** Reads locale, time zone, device and host from a request. */
import {hostname, networkInterfaces} from 'node:os'
import {isTimeZone} from './records/time'
import type {RequestContext, ServiceLocale, ServiceRequest} from './types'

export const parseTimeZone = (name: unknown) =>
  typeof name === 'string' && isTimeZone(name) ? name : 'UTC'

export const parseLocale = (name: unknown): ServiceLocale =>
  name === 'en' || name === 'es' ? name : 'ru'

/** Locale for pages that the service itself shows in the browser. */
export const getBrowserLocale = ({headers}: ServiceRequest) =>
  parseLocale(headers['accept-language']?.slice(0, 2))

export const getFingerprint = ({headers}: ServiceRequest) => headers['x-fingerprint'] ?? ''

const BROWSERS = ['Edg', 'OPR', 'Firefox', 'Chrome', 'Safari']
const SYSTEMS = ['Android', 'iPhone', 'iPad', 'Windows', 'Mac', 'Linux']
const fullNames: Record<string, string> = {Edg: 'Edge', OPR: 'Opera'}

/** Distinguishes the devices in the list of sessions: a phone's model, or "Firefox, Windows". */
export function getDeviceName({headers}: ServiceRequest) {
  const agent = headers['user-agent'] ?? ''
  const browser = BROWSERS.find(name => agent.includes(`${name}/`))
  const system = SYSTEMS.find(name => agent.includes(name))
  if (!browser) return headers['x-device-model'] ?? ''
  return [fullNames[browser] ?? browser, system].filter(Boolean).join(', ')
}

/** The names under which this machine reaches itself. */
export const isLoopbackHost = (name: string) => ['localhost', '127.0.0.1', '[::1]'].includes(name)

/**
 * Returns whether `name` is one of this machine's hosts or addresses. 10.0.2.2 is the host of an Android
 * emulator.
 */
export function isOwnHost(name: string) {
  const addresses = Object.values(networkInterfaces()).flatMap(list => list ?? [])
  return (
    isLoopbackHost(name) ||
    [hostname(), `${hostname()}.local`, '10.0.2.2'].includes(name) ||
    addresses.some(({address}) => name === address || name === `[${address}]`)
  )
}

type CallerContext = Pick<RequestContext, 'options' | 'request'>

/**
 * Returns the service's origin as the caller reaches it, for links that open in the caller's browser. The
 * `host` header can be forged, so only this machine's own hosts are accepted.
 */
export function getServiceOrigin({options, request}: CallerContext) {
  const url = URL.parse(`http://${request.headers.host}`)
  return url && isOwnHost(url.hostname) ? url.origin : options.origin
}

/** Returns the web app's origin as the caller reaches it. */
export function getWebOrigin({options, request}: CallerContext) {
  const url = new URL(options.webOrigin ?? options.origin)
  if (isLoopbackHost(url.hostname))
    url.hostname = new URL(getServiceOrigin({options, request})).hostname
  return url.origin
}
