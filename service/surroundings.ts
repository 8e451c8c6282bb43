/** Where a caller is, and what they speak. */
import {isTimeZone} from './records/time'
import type {ServiceLocale, ServiceRequest} from './types'

export const timeZoneOf = (name: unknown) =>
  typeof name === 'string' && isTimeZone(name) ? name : 'UTC'

export const localeOf = (name: unknown): ServiceLocale =>
  name === 'en' || name === 'es' ? name : 'ru'

/** For a page that the service itself shows. */
export const localeOfBrowser = ({headers}: ServiceRequest) =>
  localeOf(headers['accept-language']?.slice(0, 2))

export const fingerprintOf = ({headers}: ServiceRequest) => headers['x-fingerprint'] ?? ''

/** The names under which this machine reaches itself. */
export const isThisMachine = (hostname: string) =>
  ['localhost', '127.0.0.1', '[::1]'].includes(hostname)
