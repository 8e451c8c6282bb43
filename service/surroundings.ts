/** Where a caller is, and what they speak. */
import {isTimeZone} from './records/time'
import type {Context, ServiceLocale, ServiceRequest} from './types'

export const timeZoneOf = (name: unknown) =>
  typeof name === 'string' && isTimeZone(name) ? name : 'UTC'

export const localeOf = (name: unknown): ServiceLocale =>
  name === 'en' || name === 'es' ? name : 'ru'

/** For a page that the service itself shows. */
export const localeOfBrowser = ({headers}: ServiceRequest) =>
  localeOf(headers['accept-language']?.slice(0, 2))

export const fingerprintOf = ({headers}: ServiceRequest) => headers['x-fingerprint'] ?? ''

/** The service's address as the caller reaches it, for pages that are opened in the caller's browser. */
export const originFor = ({options, request}: Pick<Context, 'options' | 'request'>) =>
  request.headers.host ? `http://${request.headers.host}` : options.origin

/** The names under which this machine reaches itself. */
export const isThisMachine = (hostname: string) =>
  ['localhost', '127.0.0.1', '[::1]'].includes(hostname)
