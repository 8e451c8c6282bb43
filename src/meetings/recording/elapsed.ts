import {padToTwoDigits} from '@/i18n/units'

/** Returns for example "05:09", or "1:05:09" after an hour. */
export function formatElapsed(milliseconds: number): string {
  const total = Math.max(0, Math.floor(milliseconds / 1000))
  const rest = `${padToTwoDigits(Math.floor(total / 60) % 60)}:${padToTwoDigits(total % 60)}`
  return total >= 3600 ? `${Math.floor(total / 3600)}:${rest}` : rest
}
