/**
 * What a build is told from outside. Each value is a variable of the build's environment; a
 * development build works without any, against the local service.
 */

/**
 * Whether the rules for a build that people install apply. Off in development, and in a build made
 * to be tried against the local service (EXPO_PUBLIC_LOCAL_BUILD=1).
 */
export const isNativeRelease = !__DEV__ && process.env.EXPO_PUBLIC_LOCAL_BUILD !== '1'

const localDefault = (value: string) => (isNativeRelease ? '' : value)

/** Set by a page that serves the app beside services on other ports. */
const served = globalThis as {tandeoApiUrl?: string; tandeoSpeechUrl?: string}

/** The service's origin. */
export const NATIVE_API_URL =
  process.env.EXPO_PUBLIC_API_URL || localDefault(served.tandeoApiUrl ?? 'http://localhost:4010')

/** The speech service's origin, which takes only the tokens that our service makes out. */
export const SPEECH_URL =
  process.env.EXPO_PUBLIC_SPEECH_URL ||
  localDefault(served.tandeoSpeechUrl ?? 'http://localhost:4012') ||
  'https://api.openai.com'

/** Reported by the session only; no request goes there. */
export const AUTH_ORIGIN = process.env.EXPO_PUBLIC_AUTH_ORIGIN || ''

/** Where the public legal pages stand, without a trailing "/". */
export const LEGAL_ORIGIN = process.env.EXPO_PUBLIC_LEGAL_ORIGIN || 'https://tandeo.example'

/** The app's public web site, under which booking links stand that come without their address. */
export const WEB_URL = process.env.EXPO_PUBLIC_WEB_URL || 'https://tandeo.example'

/** The realtime socket's address; "" means "/ws" under the service's origin. */
export const REALTIME_URL = process.env.EXPO_PUBLIC_REALTIME_URL || ''

/** Public identifiers under which the providers know the app; a provider without one isn't offered. */
export const GOOGLE_CLIENT_ID =
  process.env.EXPO_PUBLIC_GOOGLE_CLIENT_ID || localDefault('tandeo-local')
export const APPLE_CLIENT_ID = process.env.EXPO_PUBLIC_APPLE_CLIENT_ID || ''
