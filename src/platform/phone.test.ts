import {randomBytes, randomUUID} from 'node:crypto'
import {deviceChecks, type TestedDevice} from '../../testing/deviceChecks'
import {authBrowser} from './authBrowser'
import {biometrics} from './biometrics'
import {deviceCrypto} from './crypto'
import {keyValueStore} from './keyValue'
import {links} from './links'
import {secureStore} from './secureStore'

/** State of the mocked native modules. */
const mockPhone = {
  reader: {kinds: [] as number[], enrolled: false, result: ''},
  redirect: undefined as string | undefined,
  secrets: new Map<string, string>(),
  listeners: new Set<(event: {url: string}) => void>(),
  randomBytes: (count: number) => new Uint8Array(randomBytes(count)),
  randomUUID: () => randomUUID(),
}

jest.mock('expo-secure-store', () => ({
  getItemAsync: async (key: string) => mockPhone.secrets.get(key) ?? null,
  setItemAsync: async (key: string, value: string) => void mockPhone.secrets.set(key, value),
  deleteItemAsync: async (key: string) => void mockPhone.secrets.delete(key),
}))
jest.mock('expo-crypto', () => ({
  getRandomBytes: (count: number) => mockPhone.randomBytes(count),
  randomUUID: () => mockPhone.randomUUID(),
}))
jest.mock('expo-local-authentication', () => ({
  AuthenticationType: {FINGERPRINT: 1, FACIAL_RECOGNITION: 2, IRIS: 3},
  hasHardwareAsync: async () => mockPhone.reader.kinds.length > 0,
  SecurityLevel: {BIOMETRIC_STRONG: 3},
  getEnrolledLevelAsync: async () => (mockPhone.reader.enrolled ? 3 : 2),
  supportedAuthenticationTypesAsync: async () => mockPhone.reader.kinds,
  authenticateAsync: async () =>
    mockPhone.reader.result === 'success'
      ? {success: true}
      : {success: false, error: mockPhone.reader.result, warning: 'Locked'},
}))
jest.mock('expo-web-browser', () => ({
  openAuthSessionAsync: async () =>
    mockPhone.redirect === undefined
      ? {type: 'cancel'}
      : {type: 'success', url: mockPhone.redirect, error: null},
}))
jest.mock('expo-linking', () => ({
  addEventListener(_event: 'url', listener: (event: {url: string}) => void) {
    mockPhone.listeners.add(listener)
    return {remove: () => mockPhone.listeners.delete(listener)}
  },
}))

const typeNumbers = {fingerprint: 1, face: 2, iris: 3}

const phone: TestedDevice = {
  keyValueStore,
  secureStore,
  deviceCrypto,
  biometrics,
  authBrowser,
  links,
  hasReader: ({kinds, ...reader}) =>
    void (mockPhone.reader = {...reader, kinds: kinds.map(kind => typeNumbers[kind])}),
  signInEndsAt: url => void (mockPhone.redirect = url),
  openApp: url => mockPhone.listeners.forEach(listener => listener({url})),
}

test.each(deviceChecks)('$name', async ({run, expected}) => {
  expect(await run(phone)).toEqual(expected)
})
