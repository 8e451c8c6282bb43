/**
 * Build settings. Each value comes from an environment variable of the build. A development build needs
 * none and uses the local service.
 */

/**
 * Whether this is a release build. False in development and in builds for testing against the local service
 * (EXPO_PUBLIC_LOCAL_BUILD=1).
 */
export const isNativeRelease = !__DEV__ && process.env.EXPO_PUBLIC_LOCAL_BUILD !== '1'

const localDefault = (value: string) => (isNativeRelease ? '' : value)

/** Set by a web page that serves the app with the local services on other ports. */
const pageSettings = globalThis as {tandeoApiUrl?: string; tandeoSpeechUrl?: string}

/** Base URL of the API. */
export const NATIVE_API_URL =
  process.env.EXPO_PUBLIC_API_URL ||
  localDefault(pageSettings.tandeoApiUrl ?? 'http://localhost:4010')

/** Base URL of the speech service. It accepts only tokens issued by our service. */
export const SPEECH_URL =
  process.env.EXPO_PUBLIC_SPEECH_URL ||
  localDefault(pageSettings.tandeoSpeechUrl ?? 'http://localhost:4012') ||
  'https://api.openai.com'

/** Only exposed in the session's state. No request is sent there. */
export const AUTH_ORIGIN = process.env.EXPO_PUBLIC_AUTH_ORIGIN || ''

/** Base URL of the legal pages, without a trailing "/". */
export const LEGAL_ORIGIN = process.env.EXPO_PUBLIC_LEGAL_ORIGIN || 'https://tandeo.example'

/** The public web site, used for booking links that the service returns without a URL. */
export const WEB_URL = process.env.EXPO_PUBLIC_WEB_URL || 'https://tandeo.example'

/** URL of the realtime socket. "" means "/ws" on the API's host. */
export const REALTIME_URL = process.env.EXPO_PUBLIC_REALTIME_URL || ''

/** OAuth client IDs. A provider without one isn't offered. */
export const GOOGLE_CLIENT_ID =
  process.env.EXPO_PUBLIC_GOOGLE_CLIENT_ID || localDefault('tandeo-local')
export const APPLE_CLIENT_ID = process.env.EXPO_PUBLIC_APPLE_CLIENT_ID || ''
