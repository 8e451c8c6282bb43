import type {ServiceLocale} from './types'

const knownTimeZones = new Map<string, boolean>()

function isTimeZone(name: string) {
  let isKnown = knownTimeZones.get(name)
  if (isKnown === undefined) {
    try {
      Intl.DateTimeFormat('en', {timeZone: name})
      isKnown = true
    } catch {
      isKnown = false
    }
    if (knownTimeZones.size < 1000) knownTimeZones.set(name, isKnown)
  }
  return isKnown
}

export const timeZoneOf = (name: unknown) =>
  typeof name === 'string' && name && isTimeZone(name) ? name : 'UTC'

export const localeOf = (name: unknown): ServiceLocale =>
  name === 'en' || name === 'es' ? name : 'ru'
