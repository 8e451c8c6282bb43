import {getApiLocale, getDeviceTimeZone} from '@/i18n/locale'
import {deviceFacts} from '@/platform/deviceFacts'

interface ClientContextValues {
  fingerprint?: string | null
  appVersion?: string | null
  appBuild?: string | null
  platform?: string | null
  osVersion?: string | null
  deviceModel?: string | null
  timezone?: string | null
  locale?: string | null
}

/** Header name and maximum length of each value, in the order in which they are sent. */
const HEADERS: readonly (readonly [keyof ClientContextValues, string, number])[] = [
  ['fingerprint', 'X-Fingerprint', 128],
  ['appVersion', 'X-App-Version', 64],
  ['appBuild', 'X-App-Build', 64],
  ['platform', 'X-Platform', 16],
  ['osVersion', 'X-OS-Version', 32],
  ['deviceModel', 'X-Device-Model', 64],
  ['timezone', 'X-Timezone', 64],
  ['locale', 'X-Locale', 16],
]
const OS_VERSION_CAP = 32

const isControlCode = (code: number) => code < 32 || code === 127

/**
 * Returns the trimmed value, or null when it can't be sent as it is. Values are never shortened or escaped.
 */
function headerValue(value: string | null | undefined, cap: number): string | null {
  const trimmed = value?.trim() ?? ''
  if (trimmed === '' || trimmed.length > cap) return null
  for (let i = 0; i < trimmed.length; i++) if (isControlCode(trimmed.charCodeAt(i))) return null
  return trimmed
}

/** Returns only the major and minor version, since a full version helps to fingerprint devices. */
export function normalizeDiagnosticOsVersion(value: string | null | undefined): string | null {
  const match = /^(\d+)(?:\.(\d+))?/.exec(headerValue(value, OS_VERSION_CAP) ?? '')
  return match ? `${match[1]}.${match[2] ?? '0'}` : null
}

export function buildClientContextHeaders(values: ClientContextValues): Record<string, string> {
  const headers: Record<string, string> = {}
  for (const [field, header, cap] of HEADERS) {
    const value =
      field === 'osVersion'
        ? normalizeDiagnosticOsVersion(values.osVersion)
        : headerValue(values[field], cap)
    if (value !== null) headers[header] = value
  }
  return headers
}

/** For uploads and the editor page, which send their own requests. */
export const getNativeClientContextHeaders = (fingerprint: string): Record<string, string> =>
  buildClientContextHeaders({
    fingerprint,
    appVersion: deviceFacts.appVersion,
    appBuild: deviceFacts.appBuild ?? 'development',
    platform: 'android',
    osVersion: deviceFacts.osVersion,
    deviceModel: deviceFacts.deviceModel,
    timezone: getDeviceTimeZone(),
    locale: getApiLocale(),
  })

export function applyNativeClientContextHeaders(headers: Headers, fingerprint: string): Headers {
  for (const [name, value] of Object.entries(getNativeClientContextHeaders(fingerprint)))
    headers.set(name, value)
  return headers
}
