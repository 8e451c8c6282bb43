/** Where a caller is, and what they speak. */
import {hostname, networkInterfaces} from 'node:os'
import {isTimeZone} from './records/time'
import type {RequestContext, ServiceLocale, ServiceRequest} from './types'

export const timeZoneOf = (name: unknown) =>
  typeof name === 'string' && isTimeZone(name) ? name : 'UTC'

export const localeOf = (name: unknown): ServiceLocale =>
  name === 'en' || name === 'es' ? name : 'ru'

/** For a page that the service itself shows. */
export const localeOfBrowser = ({headers}: ServiceRequest) =>
  localeOf(headers['accept-language']?.slice(0, 2))

export const fingerprintOf = ({headers}: ServiceRequest) => headers['x-fingerprint'] ?? ''

const BROWSERS = ['Edg', 'OPR', 'Firefox', 'Chrome', 'Safari']
const SYSTEMS = ['Android', 'iPhone', 'iPad', 'Windows', 'Mac', 'Linux']
const fullNames: Record<string, string> = {Edg: 'Edge', OPR: 'Opera'}

/** What tells a device from the account's others: a phone's model, or "Firefox, Windows". */
export function deviceNameOf({headers}: ServiceRequest) {
  const agent = headers['user-agent'] ?? ''
  const browser = BROWSERS.find(name => agent.includes(`${name}/`))
  const system = SYSTEMS.find(name => agent.includes(name))
  if (!browser) return headers['x-device-model'] ?? ''
  return [fullNames[browser] ?? browser, system].filter(Boolean).join(', ')
}

/** The names under which this machine reaches itself. */
export const isLoopbackHost = (name: string) => ['localhost', '127.0.0.1', '[::1]'].includes(name)

/** Under whichever of its names and addresses others reach it. The last is an emulated phone's. */
export function isOwnHost(name: string) {
  const addresses = Object.values(networkInterfaces()).flatMap(list => list ?? [])
  return (
    isLoopbackHost(name) ||
    [hostname(), `${hostname()}.local`, '10.0.2.2'].includes(name) ||
    addresses.some(({address}) => name === address || name === `[${address}]`)
  )
}

type Reached = Pick<RequestContext, 'options' | 'request'>

/**
 * The service's address as the caller reaches it, for pages that are opened in the caller's browser. The
 * caller may name any host, and others may be shown the address: only this machine's own count.
 */
export function originFor({options, request}: Reached) {
  const reached = URL.parse(`http://${request.headers.host}`)
  return reached && isOwnHost(reached.hostname) ? reached.origin : options.origin
}

/** The same for the app's pages. */
export function webOriginFor({options, request}: Reached) {
  const url = new URL(options.webOrigin ?? options.origin)
  if (isLoopbackHost(url.hostname)) url.hostname = new URL(originFor({options, request})).hostname
  return url.origin
}
